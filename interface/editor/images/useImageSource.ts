import { useEffect, useState } from 'react';
import { parseAuthorMediaFilePath, toAuthorMediaUrl } from '../../../shared/text/authorImage';
import { loadImageDataUrl } from './imageDataUrls';

interface Shown {
  source: string | null;
  hasFailed: boolean;
}

/**
 * The source of an `<img>`: the file's media URL or, if that fails to load, its data URL. If only the media id is
 * known, the file's path is looked up and passed to `onPathFound`.
 */
export function useImageSource(
  { filePath, mediaId }: { filePath: unknown; mediaId: string | null },
  onPathFound: (filePath: string) => void,
): Shown & { path: string; onError: () => void } {
  const path = typeof filePath === 'string' ? parseAuthorMediaFilePath(filePath) : '';
  const [shown, setShown] = useState<Shown & { path: string }>({ path: '', source: null, hasFailed: false });
  const isCurrent = shown.path === path;

  useEffect(() => {
    if (path || !mediaId) return;
    let isWanted = true;
    const lookUp = async () => {
      const asset = await window.lorewick.media.get(mediaId);
      if (!isWanted) return;
      if (asset?.filePath) onPathFound(parseAuthorMediaFilePath(asset.filePath));
      else setShown({ path, source: null, hasFailed: true });
    };
    lookUp().catch(() => {}); // after a failure, the message "Missing image file" stays
    return () => {
      isWanted = false;
    };
  }, [path, mediaId]);

  const onError = () => {
    const show = (source: string | null) => setShown({ path, source, hasFailed: !source });
    if (isCurrent && shown.source) show(null);
    else loadImageDataUrl(path).then(show, () => show(null));
  };
  if (isCurrent && (shown.source || shown.hasFailed)) return { ...shown, path, onError };
  return { path, source: path ? toAuthorMediaUrl(path) : null, hasFailed: false, onError };
}
