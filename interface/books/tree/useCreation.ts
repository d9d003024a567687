import { useRef } from 'react';
import { useTranslation } from '../../i18n';
import { type Choice, choose } from '../../session/navigation/lastChoice';
import { useToast } from '../../ui/toasts';

/**
 * For menus that stay open while a page is made: a double click adds one page, and a failure leaves the menu for
 * another try. The page opens for whoever still waits for it.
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
