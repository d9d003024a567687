import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

/** Puts a text on the clipboard, as the model wrote it. */
export function useCopy(): (text: string) => void {
  const t = useTranslation();
  const { showToast } = useToast();
  return (text) =>
    void navigator.clipboard.writeText(text).then(
      () => showToast(t('ai.assistant.copied'), 'success'),
      () => {},
    );
}
