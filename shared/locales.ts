/** The languages of the interface. */
export type LocaleCode = 'en' | 'el';

export const DEFAULT_LOCALE: LocaleCode = 'en';

export const isAppLocale = (value: unknown): value is LocaleCode => value === 'en' || value === 'el';
