import { useEffect, useState } from 'react';
import type { AnalyticsConsentState } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { createStore, useStore } from '../../session/observable';
import { useToast } from '../../ui/toasts';

/** Shared by all components: an answer in `AnalyticsConsentPrompt` also updates the checkbox in the settings. */
const store = createStore<{ consent: AnalyticsConsentState | null }>({ consent: null });
const setConsent = (consent: AnalyticsConsentState) => store.setState({ consent });

/** The author's consent to usage statistics, for all workspaces. It is loaded whenever `isShown` becomes true. */
export function useAnalyticsConsent(isShown: boolean) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { analytics } = window.lorewick;
  const consent = useStore(store, (state) => state.consent);
  const [isSaving, setSaving] = useState(false);

  useEffect(() => {
    // If it can't be loaded, the author is asked another time.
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
