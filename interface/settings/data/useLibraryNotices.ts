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
    const show = ({ kind, path }: LibraryNotice) =>
      showToast(t(TEXTS[kind], { path }), kind === 'not-writable' ? 'error' : 'info', { lasting: true });
    const tell = () => workspace.takeNotices().then((notices) => notices.forEach(show), console.error);
    void tell();
    return workspace.onNotice(() => void tell());
  }, [t, showToast]);
}
