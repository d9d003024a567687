// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { newDocument } from '../../standIn/sample';
import { excerpt } from '../excerpt';
import { loadNoteColorMap, resolveNoteColorId, shouldApplyNoteColor } from './noteColors';
import { enrichConnectionTitle, getNoteConnections, noteMatchesFilter } from './noteConnections';
import { formatRelativeDate, formatShortDate } from './noteDates';
import { notesInScope } from './noteScope';
import { loadNotesViewMode } from './notesViewMode';
import { formatNoteTags, parseNoteTags } from './noteTagTexts';

beforeEach(() => localStorage.clear());

/**
 * The title equals the id, and `more` comes last so that it can override any default.
 */
const make = (id: string, type: DocumentRecord['type'], more: Partial<DocumentRecord> = {}) =>
  newDocument({ id, type, title: id, projectId: 'p', ...more });
/**
 * An end without a colon is a document: "note" becomes `document:note`, while "location:port" is
 * split as it stands.
 */
const link = (source: string, target: string, more: Partial<LinkRecord> = {}) => {
  const end = (text: string) => (text.includes(':') ? text : `document:${text}`).split(':');
  const [[sourceType, sourceId], [targetType, targetId]] = [end(source), end(target)];
  return { projectId: 'p', label: null, sourceType, sourceId, targetType, targetId, ...more } as LinkRecord;
};

/**
 * Covers the parents that matter: a chapter directly in a book, one inside a part, a scene, and a
 * book of another project.
 */
const documents = [
  make('Neap', 'manuscript'),
  make('Part', 'part', { parentId: 'Neap' }),
  make('Ebb', 'chapter', { parentId: 'Neap' }),
  make('Flood', 'chapter', { parentId: 'Part' }),
  make('Pier', 'scene', { parentId: 'Ebb' }),
  make('Post', 'article'),
  make('Abroad', 'manuscript', { projectId: 'other' }),
];
const terms = { manuscript: 'Book', chapter: 'Chapter' };
const t = createTranslator('en');

// "Flood" leads to its part but not on to the book, so only the chapter filter includes it.
// "Abroad" belongs to another project and "gone" doesn't exist, which leaves the note standalone.
// In the long row the blank label gives way to the kind, the two links to the port merge under the
// later label, and the last two links are ignored: one is of another project, the other doesn't
// touch the note.
test.each([
  // parent | links | expected connections, with "+" for direct ones | filters that include the note
  [null, [], [], ['standalone']],
  ['Ebb', [], ['Chapter Ebb', 'Book Neap'], ['manuscript', 'chapter']],
  ['Ebb', [link('note', 'Ebb')], ['+Chapter Ebb', 'Book Neap'], ['linked', 'manuscript', 'chapter']],
  ['Flood', [], ['Chapter Flood', 'Document Part'], ['chapter']],
  ['Pier', [], ['Document Pier'], []],
  ['Abroad', [link('note', 'gone')], [], ['standalone']],
  [
    null,
    [
      link('character:ann', 'note', { label: ' ' }),
      link('note', 'location:port', { label: 'new' }),
      link('note', 'location:port', { label: 'Port' }),
      link('note', 'secret:s', { projectId: 'other' }),
      link('Ebb', 'item:i'),
    ],
    ['+Character Character', '+Location Port'],
    ['linked'],
  ],
  [null, [link('Post', 'note')], ['+Newsletter Post'], ['linked', 'article']],
])('a note in %s with links %j', (parentId, links, tied, passes) => {
  const note = make('note', 'note', { parentId });
  const connections = getNoteConnections(note, documents, links, terms, 'newsletter', t);
  const describe = ({ origin, kindLabel, title }: (typeof connections)[number]) =>
    `${origin === 'direct' ? '+' : ''}${kindLabel} ${title}`;
  expect(connections.map(describe)).toEqual(tied);
  // "all" is left out, since it includes every note.
  const filters = ['standalone', 'linked', 'manuscript', 'chapter', 'article'] as const;
  expect(filters.filter((filter) => noteMatchesFilter(connections, filter))).toEqual(passes);
});

// The character and the event take their current names, the event with its date. Secrets have no
// lookup and keep the label of the link.
test.each([
  ['character', 'Ann'],
  ['timeline_event', 'Storm (1884)'],
  ['secret', 'as linked'],
] as const)('a linked %s goes by the name that it has now', (type, title) => {
  const [connection] = getNoteConnections(
    make('note', 'note'),
    documents,
    [link('note', `${type}:x`, { label: 'as linked' })],
    terms,
    'novel',
    t,
  );
  // The casts let records pass with only the fields that the lookup reads.
  const named = [{ id: 'x', name: 'Ann' }] as never;
  const events = [{ id: 'x', title: 'Storm', eventDate: '1884' }] as never;
  // If there were no connection, this would compare undefined with the title and fail.
  expect(connection && enrichConnectionTitle(connection, named, [], events).title).toBe(title);
});

// Without a valid stored colour, the colourful view picks one from the id: "abc" sums to 97·1 +
// 98·2 + 99·3 = 590, and the remainder by the size of the palette is the index. A stored "default"
// is a valid choice, so it wins even there.
test.each([
  // id | stored colour | colour in the colourful view | in other views | whether other views show it
  ['abc', null, 'lavender', 'default', false],
  ['a', 'purple', 'slate', 'default', true],
  ['', '', 'amber', 'default', false],
  ['abc', 'default', 'default', 'default', false],
  ['abc', 'rose', 'rose', 'rose', true],
])('the colour of the note "%s" stored as %s', (id, stored, colorful, elsewhere, isShown) => {
  expect([resolveNoteColorId(id, true, stored), resolveNoteColorId(id, false, stored)]).toEqual([
    colorful,
    elsewhere,
  ]);
  expect([shouldApplyNoteColor('colorful', stored), shouldApplyNoteColor('grid', stored)]).toEqual([
    true,
    isShown,
  ]);
});

// Entries that aren't known colours are dropped one by one. A number has no entries, null is
// replaced by an empty object, and text that can't be parsed ends in the catch; all three give an
// empty map.
test.each([
  ['{"a":"amber","b":"purple","c":5}', { a: 'amber' }],
  ['42', {}],
  ['null', {}],
  ['{', {}],
])('colours that an older version kept as %s', (stored, colors) => {
  localStorage.setItem('lorewick.note-colors', stored);
  expect(loadNoteColorMap()).toEqual(colors);
});

// An unknown mode, a missing one and text that isn't JSON all open the comfortable view. The last
// row is the bare word, without the object around it.
test.each([
  ['{"mode":"keep"}', 'colorful'],
  ['{"mode":"grid"}', 'grid'],
  ['{"mode":"wall"}', 'comfortable'],
  ['{}', 'comfortable'],
  ['null', 'comfortable'],
  ['grid', 'comfortable'],
])('a view stored as %s opens the %s one', (stored, mode) => {
  localStorage.setItem('lorewick.notes-view', stored);
  expect(loadNotesViewMode()).toBe(mode);
});

// Breaks between blocks and lines become one space, but formatting inside a word adds none. An
// image without text leaves the preview empty.
test.each([
  ['<p>one</p><p>two</p>', 'one two'],
  ['<p><strong>W</strong>hen R&amp;D&nbsp;calls<br>again</p>', 'When R&D calls again'],
  ['<ul><li><p>a</p></li><li><p>b</p></li></ul>', 'a b'],
  ['<p> </p><figure data-author-image="true"><img src="x"></figure>', ''],
])('%s begins with "%s"', (html, preview) => expect(excerpt(html)).toBe(preview));

// The hours lie an hour to either side of a full day, so the moment between making the date and
// reading it can't change the result. The last row is 167 hours, still 6 full days.
test.each([
  [23, 'Updated today', 'Today'],
  [25, 'Updated yesterday', 'Yesterday'],
  [6 * 24 + 23, 'Updated 6d ago', '6d ago'],
])('%d hours ago', (hours, long, short) => {
  const date = new Date(Date.now() - hours * 3_600_000).toISOString();
  const t = createTranslator('en');
  expect([formatRelativeDate(date, t), formatShortDate(date, t)]).toEqual([long, short]);
});
// The translator only words recent dates. Older ones are formatted with `getDateLocale()`, so the
// Greek translator makes no difference.
test('an older date is its day, in every language', () => {
  expect(formatShortDate('2020-03-05T12:00:00.000Z', createTranslator('el'))).toBe('Mar 5');
});

// "b" is listed before "a" with the same time, so only the comparison of ids can swap them.
test('notes come newest first, those of one moment by their ids', () => {
  const at = (createdAt: string) => ({ createdAt, parentId: null });
  const notes = [
    make('b', 'note', at('2026-01-01T00:00:00Z')),
    make('a', 'note', at('2026-01-01T00:00:00Z')),
    make('new', 'note', { ...at('2026-02-01T00:00:00Z'), parentId: 'Ebb' }),
    make('away', 'note', { projectId: 'other' }),
  ];
  const all = [...documents, ...notes];
  // Leaving out `parentId` passes undefined, which means all notes of the project, unlike null.
  const ids = (parentId?: string | null, links: LinkRecord[] = []) =>
    notesInScope({ projectId: 'p', parentId }, all, links).map(({ id }) => id);
  expect(ids()).toEqual(['new', 'a', 'b']);
  // "new" hangs under a chapter and drops out.
  expect(ids(null)).toEqual(['a', 'b']);
  // "new" is inside the book through its chapter, and "a" comes in through the link to that
  // chapter. "b" has neither.
  expect(ids('Neap', [link('Ebb', 'a')])).toEqual(['new', 'a']);
});

// The text splits into " plot", "", " sea " and "plot "; trimming and dropping the empty piece
// leaves three tags, with "plot" twice.
test('tags typed by hand lose empty pieces and blanks, and keep repeats', () => {
  expect(formatNoteTags(parseNoteTags(' plot,, sea ,plot '))).toBe('plot, sea, plot');
  expect(parseNoteTags(null)).toEqual([]);
});
