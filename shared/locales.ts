/** The languages of the interface. */
export type AppLocale = 'en' | 'el';

export const DEFAULT_LOCALE: AppLocale = 'en';

export const isAppLocale = (value: unknown): value is AppLocale => value === 'en' || value === 'el';

/** Greek loses its accents in capitals, but only where the text is known to be Greek. */
export const languageOfCapitals = (text: string): 'el' | undefined =>
  /\p{Script=Greek}/u.test(text) ? 'el' : undefined;
