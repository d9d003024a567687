import { useEffect } from 'react';
import type { LibraryNotice } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

/** Tells the author what has happened to the file of the open workspace, until each notice is closed. */
export function useLibraryNotices(): void {
  const t = useTranslation();
  const { showToast } = useToast();
  useEffect(() => {
    const { workspace } = window.lorewick;
    const show = (notice: LibraryNotice) => {
      const message =
        notice.kind === 'changed-elsewhere'
          ? t('recovery.changedElsewhere', { path: notice.path })
          : t('recovery.notWritable');
      showToast(message, notice.kind === 'changed-elsewhere' ? 'info' : 'error', { lasting: true });
    };
    const tell = () => workspace.takeNotices().then((notices) => notices.forEach(show), console.error);
    void tell();
    return workspace.onNotice(() => void tell());
  }, [t, showToast]);
}
