import { useEffect, useState } from 'react';
import type { AnalyticsConsentState } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';

/** The author's consent as the host keeps it, for all workspaces. It is asked for whenever `isShown` turns true. */
export function useAnalyticsConsent(isShown: boolean) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { analytics } = window.lorewick;
  const [consent, setConsent] = useState<AnalyticsConsentState | null>(null);
  const [isSaving, setSaving] = useState(false);

  useEffect(() => {
    // Whoever cannot be asked now is asked another time.
    if (isShown) analytics.getConsent().then(setConsent, () => {});
  }, [analytics, isShown]);

  async function change(enabled: boolean) {
    if (isSaving) return;
    setSaving(true);
    try {
      setConsent(await analytics.setConsent(enabled));
    } catch (error) {
      console.error(error);
      showToast(t('common.couldNotSave'), 'error');
    } finally {
      setSaving(false);
    }
  }
  return { consent, isSaving, change };
}
