import { useEffect, useState } from 'react';
import type { AnalyticsConsentState } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { createStore, useStore } from '../../session/observable';
import { useToast } from '../../ui/toasts';

/** One for all who show it: the answer to the card in the corner also ticks the box in the settings. */
const held = createStore<{ consent: AnalyticsConsentState | null }>({ consent: null });
const setConsent = (consent: AnalyticsConsentState) => held.setState({ consent });

/** The author's consent as the host keeps it, for all workspaces. It is asked for whenever `isShown` turns true. */
export function useAnalyticsConsent(isShown: boolean) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { analytics } = window.lorewick;
  const consent = useStore(held, (state) => state.consent);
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
