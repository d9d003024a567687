import type { AppLocale } from '../../../shared/locales';
import { useTranslation } from '../../i18n';
import { LanguageChoice } from './LanguageChoice';
import { SettingsSection } from './settingsParts';

/** Has the host store the language, too, for the whole installation. If that fails, the language is still active. */
const keepLocale = (locale: AppLocale) =>
  void window.lorewick.workspace.savePreferences({ locale }).catch(console.error);

export function GeneralTab() {
  const t = useTranslation();
  return (
    <SettingsSection title={t('settings.language')} line={t('settings.languageDescription')}>
      <LanguageChoice onChoose={keepLocale} />
    </SettingsSection>
  );
}
