import { useEffect } from 'react';
import type { LibraryNotice } from '../../../shared/records';
import { type Translator, useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

const TEXTS: Record<LibraryNotice['kind'], string> = {
  'changed-elsewhere': 'recovery.changedElsewhere',
  'texts-lost': 'recovery.textsLost',
  'passages-lost': 'recovery.passagesLost',
  'history-lost': 'recovery.historyLost',
  'files-lost': 'recovery.filesLost',
  'not-writable': 'recovery.notWritable',
  'not-in-backup': 'recovery.notInBackup',
};

/** If the host has written a file with the titles of lost texts, the message names at most this many of them. */
const MOST_TITLES = 12;

function titlesIn(t: Translator, { missing = [], untitled = 0, list }: LibraryNotice): string {
  const named = list ? missing.slice(0, MOST_TITLES) : missing;
  const titles = named.map((title) => t('common.quoted', { text: title })).join(', ');
  const count = missing.length - named.length + (untitled ?? 0);
  if (!titles) return count ? t('recovery.untitledLost', { count }) : '';
  const counted = count ? t('recovery.moreLost', { titles, count }) : titles;
  const all = untitled === null ? t('recovery.perhapsMoreLost', { titles: counted }) : counted;
  if (!list || missing.length === named.length) return all;
  return t('recovery.listedLost', { titles: all, name: list.replace(/.*[\\/]/, '') });
}

/** Shows the host's notices about workspace files as toasts, again at each start until the author closes them. */
export function useLibraryNotices(): void {
  const t = useTranslation();
  const { showToast } = useToast();
  useEffect(() => {
    const { workspace } = window.lorewick;
    const show = (notice: LibraryNotice) => {
      const { kind, path } = notice;
      const titles = titlesIn(t, notice);
      const text = kind === 'texts-lost' && !titles ? 'recovery.someTextsLost' : TEXTS[kind];
      const isError = kind !== 'changed-elsewhere' && kind !== 'history-lost';
      showToast(t(text, { path, titles }), isError ? 'error' : 'info', {
        dedupeKey: kind + path,
        lasting: true,
        onClose: () => void workspace.forgetNotice(notice).catch(console.error),
      });
    };
    const showAll = () => workspace.listNotices().then((notices) => notices.forEach(show), console.error);
    void showAll();
    return workspace.onNotice(() => void showAll());
  }, [t, showToast]);
}
