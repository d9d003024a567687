import { ProviderSettingsForm } from '../../ai/provider/ProviderSettingsForm';
import { useTranslation } from '../../i18n';
import { SettingsSection } from './settingsParts';

export function AiTab({ aiEnabled }: { aiEnabled: boolean }) {
  const t = useTranslation();
  return aiEnabled ? (
    <ProviderSettingsForm />
  ) : (
    <SettingsSection title={t('settings.aiProvider')} line={t('settings.aiTabDisabled')} />
  );
}
