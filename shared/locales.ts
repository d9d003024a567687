/** The languages of the interface. */
export type AppLocale = 'en' | 'el';

export const DEFAULT_LOCALE: AppLocale = 'en';

export const isAppLocale = (value: unknown): value is AppLocale => value === 'en' || value === 'el';
