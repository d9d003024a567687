import { type BookSectionDefinition, bookSectionDefinitions } from '../../../shared/books/bookSections';
import {
  isBuiltInBookManuscriptKind,
  MANUSCRIPT_KINDS,
  NEWSLETTER_MANUSCRIPT_KIND,
} from '../../../shared/books/manuscriptKinds';
import { bookFontOptions } from '../../../shared/publication/layoutSettings';
import { getPreviewPreset, type PreviewPreset, previewPresets } from '../../../shared/publication/presets';
import type { BookLabels } from '../../../shared/publication/previewBook';
import {
  type ManuscriptKindOption,
  readCustomManuscriptKinds,
  readHiddenBuiltInManuscriptKinds,
} from '../../books/kinds/kindStore';
import type { Translator } from '../translate';

export const getLocalizedBookSectionDefinitions = (t: Translator): BookSectionDefinition[] =>
  bookSectionDefinitions.map((definition) => ({
    ...definition,
    label: t(`book.sections.${definition.kind}.label`),
    defaultTitle: t(`book.sections.${definition.kind}.defaultTitle`),
  }));

export const getLocalizedBookSectionLabel = (t: Translator, kind?: string | null): string =>
  t(kind ? `book.sections.${kind}.label` : 'book.sections.generic');

/** What previews and exports write into a book themselves. */
export const getBookLabels = (t: Translator): BookLabels => ({
  contents: t('book.manuscriptTree.title'),
  part: t('documentLabels.part'),
});

/** The fonts are called by their names, but for the system's own. */
export const getLocalizedBookFontOptions = (t: Translator) =>
  bookFontOptions.map(({ id, label }) => ({
    value: id,
    label: id === 'system' ? t('themes.system') : label,
  }));

const localizePreset = (t: Translator, preset: PreviewPreset): PreviewPreset => ({
  ...preset,
  label: t(`book.previewPresets.${preset.key}.label`),
  shortLabel: t(`book.previewPresets.${preset.key}.shortLabel`),
  description: t(`book.previewPresets.${preset.key}.description`),
});

export const getLocalizedPreviewPresets = (t: Translator): PreviewPreset[] =>
  previewPresets.map((preset) => localizePreset(t, preset));

export const getLocalizedPreviewPreset = (t: Translator, key?: string | null): PreviewPreset =>
  localizePreset(t, getPreviewPreset(key));

export const manuscriptKindTranslationKey = (kind: string): string =>
  kind === 'short-fiction' ? 'shortFiction' : kind;

export interface ManuscriptKindChoice {
  databasePath?: string | null;
  /** Kinds to offer although they are hidden: a book keeps showing the kind it has. */
  ensureIds?: readonly (string | null | undefined)[];
  includeHiddenBuiltIns?: boolean;
  includeCustom?: boolean;
}

export function getLocalizedManuscriptKinds(
  t: Translator,
  { databasePath, ensureIds = [], includeHiddenBuiltIns, includeCustom }: ManuscriptKindChoice = {},
): ManuscriptKindOption[] {
  const hiddenIds = readHiddenBuiltInManuscriptKinds(databasePath);
  const builtIns = MANUSCRIPT_KINDS.map(({ id }) => {
    const key = `manuscriptKinds.${manuscriptKindTranslationKey(id)}`;
    return { id, label: t(key), description: t(`${key}Desc`), custom: false, hidden: hiddenIds.includes(id) };
  }).filter(({ id, hidden }) => includeHiddenBuiltIns || !hidden || ensureIds.includes(id));
  if (includeCustom === false) return builtIns;
  return [...builtIns, ...readCustomManuscriptKinds(databasePath).map((kind) => ({ ...kind, custom: true }))];
}

export function getLocalizedManuscriptKindLabel(
  kind: string | null | undefined,
  t: Translator,
  databasePath?: string | null,
): string {
  if (kind === NEWSLETTER_MANUSCRIPT_KIND || isBuiltInBookManuscriptKind(kind)) {
    return t(`manuscriptKinds.${manuscriptKindTranslationKey(kind)}`);
  }
  const custom = kind && readCustomManuscriptKinds(databasePath).find(({ id }) => id === kind);
  return custom ? custom.label : t('manuscriptKinds.book');
}
