import type { AppLocale } from '../../../shared/locales';
import type { CharacterRecord, EntityRichResult } from '../../../shared/records';
import { type CharacterText, textsInBands } from '../../../shared/storybible/recordFields';
import { canonicalEntityRichHtml, entityRichPlainText } from '../../../shared/text/richText';
import { escapePrintHtml } from '../../../shared/text/xml';
import { createTranslator } from '../../i18n';
import { type CustomFieldDef, storyBibleFieldLabel } from '../fields';
import { splitCharacterValues } from './characterForm';
import { characterSheetStyle } from './characterSheetStyle';

export interface CharacterSheetOptions {
  biography?: EntityRichResult['resolution'];
  bookLabel?: string;
  customDefinitions?: readonly CustomFieldDef[];
  /** The language of the headings, and the page's `lang`: browsers need it to drop the accents of Greek capitals. */
  locale: AppLocale;
}

/** Empty lines separate paragraphs; other line breaks become `<br>`. */
const paragraphs = (text: string): string =>
  text
    .replace(/\r\n?/g, '\n')
    .trim()
    .split(/\n(?:[ \t]*\n)+/)
    .filter(Boolean)
    .map((part) => `<p>${escapePrintHtml(part).replaceAll('\n', '<br>')}</p>`)
    .join('');

const chips = (names: readonly string[]): string =>
  names.map((name) => `<span class="chip">${escapePrintHtml(name)}</span>`).join('');

/** "Ana  Silva" gives "ana-silva-sheet.html". */
export const characterSheetFilename = (name: string): string =>
  `${name.replace(/\s+/g, '-').toLowerCase()}-sheet.html`;

/** A complete HTML page about one character, to read and to print. */
export function buildCharacterSheetHtml(character: CharacterRecord, options: CharacterSheetOptions): string {
  const { bookLabel, customDefinitions = [], locale } = options;
  const translate = createTranslator(locale);
  const text = (key: string) => escapePrintHtml(translate(key));
  const label = (field: CharacterText) => text(storyBibleFieldLabel(field));
  const block = (heading: string, body: string) =>
    `<section class="field"><h3>${heading}</h3>${body}</section>`;
  const fields = (...bands: Parameters<typeof textsInBands>) =>
    textsInBands(...bands)
      .filter((name) => character[name].trim())
      .map((name) => block(label(name), paragraphs(character[name])))
      .join('');

  const biography = () => {
    const { biography: rich } = options;
    if (rich?.status !== 'rich-valid' || rich.inputFormat !== 'html') return fields('background');
    const html = canonicalEntityRichHtml(rich.value);
    return entityRichPlainText(html).trim() ? block(label('biography'), html) : '';
  };

  const entries = () => {
    const own = textsInBands('details').map((field) => [label(field), character[field]] as const);
    const custom = Object.entries(character.customFields).map(([id, value]) => {
      const definition = customDefinitions.find((known) => known.id === id && known.appliesTo !== 'location');
      return [escapePrintHtml(definition?.label ?? id), typeof value === 'string' ? value : ''] as const;
    });
    const filled = [...own, ...custom].filter(([, value]) => value.trim());
    const items = filled.map(([term, value]) => `<div><dt>${term}</dt><dd>${paragraphs(value)}</dd></div>`);
    return items.length > 0 ? `<dl>${items.join('')}</dl>` : '';
  };

  const metadata = (heading: string, names: readonly string[]) =>
    names.length > 0 ? `<div class="metadata"><span>${heading}</span>${chips(names)}</div>` : '';
  const tags = character.canonicalTags?.map(({ name }) => name) ?? splitCharacterValues(character.tags);

  const sections = [
    ['profile', fields('description')],
    ['traits', fields('traits')],
    ['background', biography()],
    ['development', fields('motivation', 'arc')],
    ['voice', fields('voice')],
    ['details', entries() + fields('supporting')],
    ['notes', fields('notes')],
  ]
    .filter(([, body]) => body)
    .map(
      ([key, body]) =>
        `<section class="sheet-section"><h2>${text(`storyBible.sheet.${key}`)}</h2>${body}</section>`,
    );

  const { role, storyStatus } = character;
  const name = escapePrintHtml(character.name);
  const facts = [text(`storyBible.roles.${role}`), text(`storyBible.storyStatus.${storyStatus}`)];
  return `<!DOCTYPE html>
<html lang="${locale}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${name}</title>
<style>${characterSheetStyle}</style>
</head>
<body>
<header>
<h1>${name}</h1>
<p class="meta">${facts.join(' · ')}</p>
${bookLabel ? `<p class="meta">${escapePrintHtml(bookLabel)}</p>\n` : ''}${metadata(label('aliases'), splitCharacterValues(character.aliases))}${metadata(text('storyBible.shared.tags'), tags)}
</header>
${sections.join('\n')}
</body>
</html>
`;
}
