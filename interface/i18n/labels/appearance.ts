import { NOTE_COLOR_IDS, type NoteColorId, type ParagraphStyle } from '../../../shared/records';
import { type ThemeOption, themeOptions } from '../../../shared/themes';
import type { Translator } from '../translate';

/** Two themes are still stored under their earlier names. */
const themeNames: Record<string, string> = { dark: 'midnight', light: 'daylight' };

export const getLocalizedThemeOptions = (t: Translator): ThemeOption[] =>
  themeOptions.map((option) => {
    const name = themeNames[option.value] ?? option.value;
    return { ...option, label: t(`themes.${name}`), description: t(`themes.${name}Desc`) };
  });

const HOME_WIDGETS = ['authorRank', 'compactStats', 'momentum', 'yourBooks'] as const;

export const getLocalizedHomeWidgets = (
  t: Translator,
): { key: (typeof HOME_WIDGETS)[number]; label: string }[] =>
  HOME_WIDGETS.map((key) => ({ key, label: t(`homeWidgets.${key}`) }));

export const getLocalizedNoteColors = (t: Translator): { id: NoteColorId; label: string }[] =>
  NOTE_COLOR_IDS.map((id) => ({ id, label: t(`labels.noteColors.${id}`) }));

export const getLocalizedParagraphStyleOptions = (
  t: Translator,
): { value: ParagraphStyle; label: string; description: string }[] =>
  (['indented', 'spaced'] as const).map((value) => ({
    value,
    label: t(`labels.paragraphStyle.${value}`),
    description: t(`labels.paragraphStyle.${value}Desc`),
  }));
