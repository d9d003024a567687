export {
  getLocaleDateLocale,
  getStoredLocale,
  hasStoredLocalePreference,
  LocaleProvider,
  localeOptions,
  useLocale,
  useTranslation,
} from './locale';
export { createTranslator, type TextParams, type Translator } from './translate';
