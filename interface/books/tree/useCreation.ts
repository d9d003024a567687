import { useRef } from 'react';
import { useTranslation } from '../../i18n';
import { type Choice, choose } from '../../session/navigation/lastChoice';
import { useToast } from '../../ui/toasts';

/**
 * Creates pages from a menu that stays open until the page exists. A double click creates only one page.
 * `choice.isLast()` says whether the new page may be opened: not if the author has done something else meanwhile.
 */
export function useCreation() {
  const t = useTranslation();
  const { showToast } = useToast();
  const isRunning = useRef(false);
  return async function create<Answer>(
    request: () => Promise<Answer>,
    onCreated: (answer: Answer, choice: Choice) => void,
  ) {
    if (isRunning.current) return;
    isRunning.current = true;
    const choice = choose();
    try {
      onCreated(await request(), choice);
    } catch {
      showToast(t('common.couldNotSave'), 'error');
    } finally {
      isRunning.current = false;
    }
  };
}
