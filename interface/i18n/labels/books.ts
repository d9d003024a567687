import { type BookSectionDefinition, bookSectionDefinitions } from '../../../shared/books/bookSections';
import { bookFontOptions } from '../../../shared/publication/layoutSettings';
import { getPreviewPreset, type PreviewPreset, previewPresets } from '../../../shared/publication/presets';
import type { BookLabels } from '../../../shared/publication/previewBook';
import type { Translator } from '../translate';

export const getLocalizedBookSectionDefinitions = (t: Translator): BookSectionDefinition[] =>
  bookSectionDefinitions.map((definition) => ({
    ...definition,
    label: t(`book.sections.${definition.kind}.label`),
    defaultTitle: t(`book.sections.${definition.kind}.defaultTitle`),
  }));

export const getLocalizedBookSectionLabel = (t: Translator, kind?: string | null): string =>
  t(kind ? `book.sections.${kind}.label` : 'book.sections.generic');

/** The words "Contents" and "Part", which previews and exports print in a book. */
export const getBookLabels = (t: Translator): BookLabels => ({
  contents: t('book.manuscriptTree.title'),
  part: t('documentLabels.part'),
});

/** Only the system font has a translated name. */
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
