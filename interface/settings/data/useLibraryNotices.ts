import { useEffect } from 'react';
import type { LibraryNotice } from '../../../shared/records';
import { nameSome, useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

const TEXTS: Record<LibraryNotice['kind'], string> = {
  'changed-elsewhere': 'recovery.changedElsewhere',
  'texts-lost': 'recovery.textsLost',
  'passages-lost': 'recovery.passagesLost',
  'history-lost': 'recovery.historyLost',
  'files-lost': 'recovery.filesLost',
  'not-writable': 'recovery.notWritable',
};

/** Of many lost texts, so many are named. */
const MOST_TITLES = 12;

/** Tells the author what has happened to the file of the open workspace, until each notice is closed. */
export function useLibraryNotices(): void {
  const t = useTranslation();
  const { showToast } = useToast();
  useEffect(() => {
    const { workspace } = window.lorewick;
    const show = (notice: LibraryNotice) => {
      const { kind, path, missing = [] } = notice;
      const text = kind === 'texts-lost' && !missing.length ? 'recovery.someTextsLost' : TEXTS[kind];
      const quoted = missing.map((title) => t('common.quoted', { text: title }));
      const titles = nameSome(quoted, MOST_TITLES);
      const isLoss = kind !== 'changed-elsewhere' && kind !== 'history-lost';
      showToast(t(text, { path, titles }), isLoss ? 'error' : 'info', {
        dedupeKey: kind + path,
        lasting: true,
        onClose: () => void workspace.forgetNotice(notice).catch(console.error),
      });
    };
    const tell = () => workspace.listNotices().then((notices) => notices.forEach(show), console.error);
    void tell();
    return workspace.onNotice(() => void tell());
  }, [t, showToast]);
}
