export { hostSentence, unlessEnglish } from './hostSentence';
export * from './labels/appearance';
export * from './labels/articles';
export * from './labels/books';
export * from './labels/checks';
export * from './labels/features';
export * from './labels/legal';
export * from './labels/navigation';
export {
  getDateLocale,
  getStoredLocale,
  getTranslator,
  hasStoredLocalePreference,
  LocaleProvider,
  localeOptions,
  useLocale,
  useTranslation,
} from './locale';
export { nameSome } from './nameSome';
export { nounFor } from './singular';
export { createTranslator, loadLocale, type TextParams, type Translator } from './translate';
