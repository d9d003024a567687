import { escapePrintHtml } from '../../../shared/publication/xml';
import type { CharacterRecord, EntityRichAnswer } from '../../../shared/records';
import { canonicalEntityRichHtml, entityRichPlainText } from '../../../shared/text/richText';
import { splitCharacterValues } from '../characters/characterForm';
import { type CustomFieldDef, storyBibleFieldLabel } from '../fields';
import { characterSheetStyle } from './characterSheetStyle';

export interface CharacterSheetOptions {
  /** The formatted biography as it is stored. */
  biography?: EntityRichAnswer['resolution'];
  bookLabel?: string;
  customDefinitions?: readonly CustomFieldDef[];
  /** Without it the sheet is English. */
  translate?: (key: string) => string;
}

/** What the fields are called on a sheet without a translator. */
const LABELS = {
  description: 'Description',
  appearance: 'Appearance',
  personality: 'Personality',
  biography: 'Biography',
  goals: 'Goals',
  fears: 'Fears',
  flaws: 'Flaws',
  need: 'Need',
  wound: 'Wound',
  lie: 'Lie',
  arc: 'Arc',
  povNotes: 'POV / Voice Notes',
  dialogueSample: 'Dialogue Sample',
  strengths: 'Strengths',
  mannerisms: 'Mannerisms',
  wardrobe: 'Wardrobe',
  secrets: 'Secrets',
  continuityNotes: 'Continuity Notes',
  aliases: 'Aliases',
  age: 'Age',
  gender: 'Gender',
  pronouns: 'Pronouns',
  occupation: 'Occupation',
  affiliation: 'Affiliation',
  languagesCulture: 'Languages / culture',
} as const satisfies Partial<Record<keyof CharacterRecord, string>>;
type SheetField = keyof typeof LABELS;

const ENTRIES: readonly SheetField[] = [
  'age',
  'gender',
  'pronouns',
  'occupation',
  'affiliation',
  'languagesCulture',
];

/** Empty lines part the paragraphs; the other line ends stay inside them. */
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

/** A page of its own about one character, to read and to print. */
export function buildCharacterSheetHtml(
  character: CharacterRecord,
  options: CharacterSheetOptions = {},
): string {
  const { bookLabel, customDefinitions = [], translate } = options;
  const say = (key: string, english: string) => escapePrintHtml(translate ? translate(key) : english);
  const label = (field: SheetField) => say(storyBibleFieldLabel(field), LABELS[field]);
  const block = (heading: string, body: string) =>
    `<section class="field"><h3>${heading}</h3>${body}</section>`;
  const fields = (...names: SheetField[]) =>
    names
      .filter((name) => character[name].trim())
      .map((name) => block(label(name), paragraphs(character[name])))
      .join('');

  const biography = () => {
    const { biography: rich } = options;
    if (rich?.status !== 'rich-valid' || rich.inputFormat !== 'html') return fields('biography');
    const html = canonicalEntityRichHtml(rich.value);
    return entityRichPlainText(html).trim() ? block(label('biography'), html) : '';
  };

  const entries = () => {
    const own = ENTRIES.map((field) => [label(field), character[field]] as const);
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
    ['profile', 'Profile', fields('description')],
    ['traits', 'Physical / Personality', fields('appearance', 'personality')],
    ['background', 'Background', biography()],
    [
      'development',
      'Character Development',
      fields('goals', 'fears', 'flaws', 'need', 'wound', 'lie', 'arc'),
    ],
    ['voice', 'Voice', fields('povNotes', 'dialogueSample')],
    ['details', 'Details', entries() + fields('strengths', 'mannerisms', 'wardrobe', 'secrets')],
    ['notes', 'Author Notes', fields('continuityNotes')],
  ]
    .filter(([, , body]) => body)
    .map(
      ([key, english = '', body]) =>
        `<section class="sheet-section"><h2>${say(`storyBible.sheet.${key}`, english)}</h2>${body}</section>`,
    );

  const { role, storyStatus } = character;
  const name = escapePrintHtml(character.name);
  const facts = [
    say(`storyBible.roles.${role}`, role),
    say(`storyBible.storyStatus.${storyStatus}`, storyStatus),
  ];
  return `<!DOCTYPE html>
<html>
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
${bookLabel ? `<p class="meta">${escapePrintHtml(bookLabel)}</p>\n` : ''}${metadata(label('aliases'), splitCharacterValues(character.aliases))}${metadata(say('storyBible.shared.tags', 'Tags'), tags)}
</header>
${sections.join('\n')}
</body>
</html>
`;
}
