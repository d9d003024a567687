/*
 * Draws an asset's image, or an ellipsis when `useImageSource` has no source left to try.
 */
import type { MediaAssetRecord } from '../../../shared/records';
import { useImageSource } from './useImageSource';

/**
 * Not called: with `mediaId: null` the hook looks up no path.
 */
const showsNothingNew = () => {};

export function MediaAssetThumbnail({ asset, className }: { asset: MediaAssetRecord; className?: string }) {
  const { source, onError } = useImageSource({ filePath: asset.filePath, mediaId: null }, showsNothingNew);
  return source ? (
    <img src={source} alt={asset.title} className={className} onError={onError} />
  ) : (
    <span className={className}>…</span>
  );
}
