import { useEffect, useState } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Dialog } from '../../ui';
import styles from './MediaPage.module.css';

/** The whole image. It is read anew, so that a file that is gone is not shown from memory. */
export function MediaImageViewer({ asset, onClose }: { asset: MediaAssetRecord; onClose(): void }) {
  const t = useTranslation();
  const { title, filePath } = asset;
  /** undefined while it is read; null when there is nothing to show. */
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
