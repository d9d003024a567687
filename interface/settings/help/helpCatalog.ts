import { APP_COPYRIGHT, APP_NAME } from '../../../shared/identity';
import type { AppLocale } from '../../../shared/locales';
import { bookFontOptions } from '../../../shared/publication/layoutSettings';
import { foldText } from '../../../shared/text/fold';
import { getLocalizedPreviewPresets, getLocalizedTermsSections, type Translator } from '../../i18n';
import { el } from '../../i18n/catalogues/el';
import { en } from '../../i18n/catalogues/en';
import { SHORTCUTS } from '../../ui/shortcuts';
import { applicationPrivacy } from '../about/privacyPolicy';
import { OLLAMA_HELP_MODELS } from './ollamaSetup';

export interface HelpEntry {
  id: string;
  title: string;
  /** Blank lines separate paragraphs. */
  body: string;
  /** More text for the search, besides title and body. */
  searchText: string;
}

export const GUIDE_KEYS = [
  'writing',
  'exporting',
  'storyBible',
  'graphView',
  'aiAssistant',
  'statsJourney',
  'plugins',
  'workspaces',
  'updates',
] as const;

export const FAQ_KEYS = [
  'updateDelete',
  'moveComputer',
  'upload',
  'aiContext',
  'storyMemory',
  'exports',
  'whereStored',
  'backups',
  'workspaces',
  'bookStatus',
  'plugins',
] as const;

/** The table of keyboard shortcuts. A row has `keys`, or a `text` if there is no single shortcut. */
export const SHORTCUT_ROWS = [
  { term: 'settings.searchWorkspace', keys: SHORTCUTS.search },
  { term: 'settings.closeSearchDialogs', keys: 'Esc' },
  { term: 'settings.toggleFocusMode', keys: SHORTCUTS.focusMode },
  { term: 'settings.saveWordGoal', keys: 'Enter' },
  { term: 'settings.editorFormatting', text: 'settings.useToolbarShortcuts' },
] as const;

/** Joins all texts in a value, nested ones included, for the search. */
function flatten(value: unknown): string {
  if (typeof value === 'string') return value;
  return value && typeof value === 'object' ? Object.values(value).map(flatten).join(' ') : '';
}

const paragraphs = (...texts: string[]) => texts.join('\n\n');

const entry = (id: string, title: string, body: string, searchText = body): HelpEntry => ({
  id,
  title,
  body,
  searchText,
});

export const helpCatalog = (t: Translator, locale: AppLocale): HelpEntry[] => [
  ...GUIDE_KEYS.map((key) => entry(key, t(`help.guide.${key}.title`), t(`help.guide.${key}.body`))),
  ...extras(t, locale),
  ...FAQ_KEYS.map((key) => entry(`faq-${key}`, t(`help.faq.${key}.question`), t(`help.faq.${key}.answer`))),
  ...legal(t, locale),
];

function extras(t: Translator, locale: AppLocale): HelpEntry[] {
  const ollama = (locale === 'el' && el.help?.ollama) || en.help.ollama;
  const formatting = t('settings.bookFormattingDescription');
  const shortcuts = t('settings.keyboardShortcutsDesc');
  return [
    entry('getting-started', t('appInfo.gettingStarted'), t('help.guide.writing.body')),
    entry(
      'backups',
      t('appInfo.backups'),
      paragraphs(
        t('appInfo.backupIntro'),
        t('appInfo.nativeDescription'),
        t('help.guide.workspaces.body'),
        t('help.faq.backups.answer'),
        t('help.faq.moveComputer.answer'),
      ),
    ),
    entry(
      'ollama',
      t('appInfo.localAi'),
      t('help.ollama.description'),
      flatten([ollama, OLLAMA_HELP_MODELS]),
    ),
    entry(
      'story-memory',
      t('appInfo.storyMemory'),
      paragraphs(t('help.faq.aiContext.answer'), t('help.faq.storyMemory.answer')),
    ),
    entry(
      'book-formatting',
      t('appInfo.bookFormatting'),
      formatting,
      flatten([
        formatting,
        bookFontOptions,
        getLocalizedPreviewPresets(t),
        t('settings.bookFormattingOptionsTitle'),
        t('book.layout.background'),
        t('book.layout.dropCap'),
      ]),
    ),
    entry(
      'shortcuts',
      t('settings.keyboardShortcuts'),
      shortcuts,
      flatten([
        shortcuts,
        SHORTCUT_ROWS.map(({ term }) => t(term)),
        t('settings.useToolbarShortcuts'),
        '⌘T ⌘K Esc Enter Ctrl Shift',
      ]),
    ),
  ];
}

function legal(t: Translator, locale: AppLocale): HelpEntry[] {
  const policy = applicationPrivacy[locale];
  return [
    entry('privacy', policy.title, policy.intro, flatten(policy)),
    entry(
      'terms',
      t('help.legal.termsTitle'),
      t('help.legal.termsIntro', { appName: APP_NAME, copyright: APP_COPYRIGHT }),
      flatten(getLocalizedTermsSections(t)),
    ),
  ];
}

/** The entries that contain every word of the query. */
export function searchHelp(entries: readonly HelpEntry[], query: string): HelpEntry[] {
  const words = foldText(query).split(/\s+/).filter(Boolean);
  return entries.filter(({ title, body, searchText }) => {
    const text = foldText(`${title} ${body} ${searchText}`);
    return words.every((word) => text.includes(word));
  });
}
