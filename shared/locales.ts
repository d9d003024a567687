/** The languages of the interface. */
export type AppLocale = 'en' | 'el';

export const DEFAULT_LOCALE: AppLocale = 'en';

export const isAppLocale = (value: unknown): value is AppLocale => value === 'en' || value === 'el';

/** The `lang` for a text shown in capitals: browsers drop Greek accents there, but only if `lang` says "el". */
export const languageOfCapitals = (text: string): 'el' | undefined =>
  /\p{Script=Greek}/u.test(text) ? 'el' : undefined;
