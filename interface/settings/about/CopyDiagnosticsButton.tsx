/*
 * Draws a button that puts a short support text on the clipboard. A click asks the host for the
 * version, joins it with the platform, locale and theme through buildSupportDiagnostics, and
 * reports the outcome as a toast.
 */
import { Copy } from 'lucide-react';
import { useState } from 'react';
import { useLocale } from '../../i18n';
import { Button } from '../../ui';
import { useTheme } from '../../ui/theme/ThemeProvider';
import { useToast } from '../../ui/toasts';
import { buildSupportDiagnostics } from './diagnostics';

export function CopyDiagnosticsButton() {
  const { locale, t } = useLocale();
  const { mode: theme } = useTheme();
  const { showToast } = useToast();
  const [isCopying, setIsCopying] = useState(false);

  async function copy() {
    setIsCopying(true);
    try {
      const { app, platform } = window.lorewick;
      const version = await app.getVersion();
      await navigator.clipboard.writeText(buildSupportDiagnostics({ version, platform, locale, theme }));
      showToast(t('appInfo.copied'), 'success');
    } catch {
      showToast(t('appInfo.copyFailed'), 'error');
    }
    // Reached after success and failure alike, as the catch ends both kinds of error; without it
    // the button would stay disabled.
    setIsCopying(false);
  }
  return (
    <Button icon={Copy} disabled={isCopying} onClick={copy}>
      {t('appInfo.copyDiagnostics')}
    </Button>
  );
}
