import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { type AppLocale, DEFAULT_LOCALE, isAppLocale } from '../../shared/locales';
import { createTranslator, loadLocale, type Translator } from './translate';

const LOCALE_KEY = 'lorewick-locale';

export const localeOptions: readonly { value: AppLocale; label: string; nativeLabel: string }[] = [
  { value: 'en', label: 'English', nativeLabel: 'English' },
  { value: 'el', label: 'Greek', nativeLabel: 'Ελληνικά' },
];

function readStoredLocale(): AppLocale | null {
  try {
    const stored = localStorage.getItem(LOCALE_KEY);
    return isAppLocale(stored) ? stored : null;
  } catch {
    return null; // storage may be switched off
  }
}

export const getStoredLocale = (): AppLocale => readStoredLocale() ?? DEFAULT_LOCALE;
export const hasStoredLocalePreference = (): boolean => readStoredLocale() !== null;

export function storeLocale(locale: AppLocale): void {
  try {
    localStorage.setItem(LOCALE_KEY, locale);
  } catch {
    // without storage, the language lasts until the window closes
  }
}

const getLocaleDateLocale = (locale: string): string => (locale === 'el' ? 'el-GR' : 'en-US');

/** The language tag for formatting dates and numbers in the interface's language. */
export const getDateLocale = (): string => getLocaleDateLocale(getStoredLocale());

/** For code outside components, which use `useTranslation`. */
export const getTranslator = (): Translator => createTranslator(getStoredLocale());

interface LocaleContextValue {
  locale: AppLocale;
  dateLocale: string;
  setLocale: (next: AppLocale) => void;
  t: Translator;
}

const LocaleContext = createContext<LocaleContextValue | null>(null);

export function LocaleProvider({ children }: { children: ReactNode }) {
  const [locale, changeLocale] = useState(getStoredLocale);
  const wanted = useRef(locale);
  const setLocale = useCallback((next: AppLocale) => {
    wanted.current = next;
    storeLocale(next);
    const show = () => {
      if (wanted.current === next) changeLocale(next);
    };
    loadLocale(next).then(show, show); // if the texts can't be loaded, they stay English
  }, []);

  // The host reads this attribute: from the next start, the browser's own menus have the same language.
  useEffect(() => {
    document.documentElement.lang = locale;
  }, [locale]);

  // Views cache translated lists by `t`, so it must change exactly when the language does.
  const value = useMemo(
    () => ({ locale, dateLocale: getLocaleDateLocale(locale), setLocale, t: createTranslator(locale) }),
    [locale, setLocale],
  );
  return <LocaleContext value={value}>{children}</LocaleContext>;
}

export function useLocale(): LocaleContextValue {
  const context = useContext(LocaleContext);
  if (!context) throw new Error('useLocale must be used within a LocaleProvider');
  return context;
}

export const useTranslation = (): Translator => useLocale().t;
