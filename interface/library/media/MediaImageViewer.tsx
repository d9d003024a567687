import { useEffect, useState } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Dialog } from '../../ui';
import styles from './MediaPage.module.css';

/** Shows an image in full size. It reads the file again, so that a missing one isn't shown from a cache. */
export function MediaImageViewer({ asset, onClose }: { asset: MediaAssetRecord; onClose(): void }) {
  const t = useTranslation();
  const { title, filePath } = asset;
  /** undefined while the file loads; null if it can't be shown. */
  const [source, setSource] = useState<string | null | undefined>();
  useEffect(() => {
    let isWanted = true;
    window.lorewick.media.readImageDataUrl(filePath).then(
      (found) => isWanted && setSource(found),
      () => isWanted && setSource(null),
    );
    return () => {
      isWanted = false;
    };
  }, [filePath]);
  return (
    <Dialog title={title} size="picker" closesOutside onClose={onClose} className={styles.viewer}>
      {source ? (
        <img src={source} alt={title} onError={() => setSource(null)} />
      ) : (
        <p role="status">
          {t(source === undefined ? 'pages.media.loading' : 'pages.media.imageUnavailable')}
        </p>
      )}
    </Dialog>
  );
}
