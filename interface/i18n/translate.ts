import type { AppLocale } from '../../shared/locales';
import { en } from './catalogues/en';
import { takeSingulars } from './singular';

export type TextParams = Record<string, string | number | null | undefined>;
export type Translator = (key: string, params?: TextParams) => string;
export interface Catalogue {
  readonly [name: string]: Catalogue | string;
}

const catalogues: { [Locale in AppLocale]?: Catalogue } = { en };

/** Loads the texts of a language; must end before any of them is shown. Only English is part of the main bundle. */
export async function loadLocale(locale: AppLocale): Promise<void> {
  if (locale === 'el') catalogues.el ??= (await import('./catalogues/el')).el;
}

/** The text at a dotted key. Keys can contain typed names, e.g. "constructor", so inherited properties don't count. */
function getNestedValue(tree: Catalogue | undefined, key: string): string | undefined {
  let node: Catalogue | string | undefined = tree;
  for (const name of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, name)) return undefined;
    node = node[name];
  }
  return typeof node === 'string' ? node : undefined;
}

/** Fills "{name}" placeholders. Unknown ones stay as they are, and so do placeholders within inserted texts. */
export function interpolate(template: string, params?: TextParams): string {
  if (!params) return template;
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    String((Object.hasOwn(params, name) ? params[name] : null) ?? placeholder),
  );
}

/** A key without Greek text shows the English one; a key without any text shows itself. */
export function translate(locale: AppLocale, key: string, params?: TextParams): string {
  const message = getNestedValue(catalogues[locale], key) ?? getNestedValue(en, key) ?? key;
  return params
    ? interpolate(
        takeSingulars(message, (name) => String(params[name]) === '1'),
        params,
      )
    : message;
}

export function createTranslator(locale: AppLocale): Translator {
  return (key, params) => translate(locale, key, params);
}
