import { useEffect } from 'react';
import type { LibraryNotice } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

const TEXTS: Record<LibraryNotice['kind'], string> = {
  'changed-elsewhere': 'recovery.changedElsewhere',
  'history-lost': 'recovery.historyLost',
  'not-writable': 'recovery.notWritable',
};

/** Tells the author what has happened to the file of the open workspace, until each notice is closed. */
export function useLibraryNotices(): void {
  const t = useTranslation();
  const { showToast } = useToast();
  useEffect(() => {
    const { workspace } = window.lorewick;
    const show = (notice: LibraryNotice) =>
      showToast(
        t(TEXTS[notice.kind], { path: notice.path }),
        notice.kind === 'not-writable' ? 'error' : 'info',
        {
          dedupeKey: notice.kind + notice.path,
          lasting: true,
          onClose: () => void workspace.forgetNotice(notice).catch(console.error),
        },
      );
    const tell = () => workspace.listNotices().then((notices) => notices.forEach(show), console.error);
    void tell();
    return workspace.onNotice(() => void tell());
  }, [t, showToast]);
}
