import { useEffect, useState } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';

const indexes = new WeakMap<readonly MediaAssetRecord[], Map<string, MediaAssetRecord>>();

/** Indexes each list of images only once, because a long list of characters looks up thousands of them. */
function findAsset(assets: readonly MediaAssetRecord[], id: string): MediaAssetRecord | undefined {
  let index = indexes.get(assets);
  if (!index) {
    index = new Map(assets.map((asset) => [asset.id, asset]));
    indexes.set(assets, index);
  }
  return index.get(id);
}

/** Returns the image with this id from `assets`, or else requests it from the host. */
export function useMediaAsset(
  id: string | null,
  assets: readonly MediaAssetRecord[],
): MediaAssetRecord | null {
  const known = id ? findAsset(assets, id) : undefined;
  const [answer, setAnswer] = useState<MediaAssetRecord | null>(null);
  const isAsked = Boolean(id) && !known;

  useEffect(() => {
    if (!id || !isAsked) return;
    let isWanted = true;
    window.lorewick.media.get(id).then(
      (asset) => isWanted && setAnswer(asset),
      () => {}, // if the request fails, the placeholder of the image stays
    );
    return () => {
      isWanted = false;
    };
  }, [id, isAsked]);

  return known ?? (answer?.id === id ? answer : null);
}
