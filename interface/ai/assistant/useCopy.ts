import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

/** Copies an AI model's answer to the clipboard. */
export function useCopy(): (text: string) => void {
  const t = useTranslation();
  const { showToast } = useToast();
  return (text) =>
    void navigator.clipboard.writeText(text).then(
      () => showToast(t('ai.assistant.copied'), 'success'),
      () => {},
    );
}
