// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { resolveAIBookScope } from '../../../shared/books/bookStory';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { newDocument } from '../../standIn/sample';
import { applyStoryReferenceMarksToHtml } from './chapterHtml';
import type { StoryReferenceRecords } from './searchTerms';
import { findMissingStoryReferences, selectStoryReferenceOccurrences } from './storyReferences';

const BOOK = 'low-water';
/**
 * Has both `name` and `title`, so that one helper can stand for a record of each type. The id
 * equals the name unless `change` replaces it, and `never` lets the result fit into each of the
 * typed lists.
 */
const named = (name: string, change: object = {}) =>
  ({
    ...{ id: name, projectId: 'p', manuscriptId: BOOK, name, title: name, aliases: '', color: '' },
    ...change,
  }) as never;
/**
 * By default a document lies directly in the book. A `parentId` of null puts it outside.
 */
const document = (
  type: DocumentRecord['type'],
  id: string,
  content: string,
  parentId: string | null = BOOK,
) => newDocument({ id, projectId: 'p', type, title: id, content, parentId });
/**
 * The manuscript's own text names Tamsin too. Its type isn't scanned, so a test that expects no
 * match would fail if it were.
 */
const book = document('manuscript', BOOK, '<p>Tamsin</p>', null);

/**
 * Lists that a test doesn't give stay empty. The scope comes from the real resolver, so these
 * tests also cover which documents belong to the book.
 */
function scan(documents: DocumentRecord[], records: Partial<StoryReferenceRecords>) {
  const bookScope = resolveAIBookScope({ documents: [book, ...documents], manuscriptId: BOOK });
  if (!bookScope) throw new Error('There is no book.');
  const none = { characters: [], locations: [], events: [], organizations: [], secrets: [], links: [] };
  return findMissingStoryReferences({ ...none, ...records, bookScope });
}

/** Each occurrence as "record: matched text", in the order in which the author sees them. */
async function places(
  html: string,
  characters: (string | object)[],
  more: Partial<StoryReferenceRecords> = {},
) {
  // A string becomes a record with that name, and an object is taken as it is.
  const groups = await scan([document('chapter', 'ebb', html)], {
    characters: characters.map((one) => (typeof one === 'string' ? named(one) : (one as never))),
    ...more,
  });
  return selectStoryReferenceOccurrences(groups, 'all').map(
    ({ entityLabel, matchedText, matchedByAlias }) =>
      `${entityLabel}${matchedByAlias ? ' (alias)' : ''}: ${matchedText}`,
  );
}

// Each row has a title, the chapter's HTML, the names of the characters and the matched texts.
// Groups are sorted by label before they are flattened, so "Rook" is expected ahead of "Rook Hale"
// although it stands later in the text. An underscore or digit continues a word, as in "Tamsin_x"
// and "K2", but a hyphen or apostrophe ends it.
test.each([
  ['whole words', '<p>Tamsinna, Tamsin2, Tamsin_x</p>', ['Tamsin'], []],
  ['words beside signs', "<p>Tamsin's (TAMSIN) Tamsin-Rose</p>", ['Tamsin'], ['Tamsin', 'TAMSIN', 'Tamsin']],
  ['the longest name', '<p>Rook Hale met Rook.</p>', ['Rook', 'Rook Hale'], ['Rook', 'Rook Hale']],
  [
    'any white space',
    '<p>Rook \n Hale, Rook&nbsp;Hale</p>',
    ['Rook Hale'],
    ['Rook \n Hale', 'Rook\u00a0Hale'],
  ],
  ['one letter, and signs at the edges', '<p>K. met (J) and K2</p>', ['K', '(J)'], ['(J)', 'K']],
  ['Greek, whatever its case', '<p>ΟΔΥΣΣΕΥΣ</p>', ['Οδυσσευς'], ['ΟΔΥΣΣΕΥΣ']],
  ['names across formatting', '<p>Tamsin <em>Vey</em></p>', ['Tamsin Vey'], ['Tamsin Vey']],
  ['no name across blocks', '<p>Tamsin<em></em></p>Vey<br>Tamsin<br>Vey', ['Tamsin Vey'], []],
  [
    'nothing inside a mention, nor across one',
    '<p>Tamsin <span data-entity-mention="true" data-entity-type="item" data-entity-id="i">Vey</span> Vey</p>',
    ['Tamsin Vey', 'Vey'],
    ['Vey'],
  ],
  ['no script', '<script>Tamsin</script><style>Tamsin</style>', ['Tamsin'], []],
])('The scan finds %s', async (_, html, names, found) =>
  expect((await places(html, names)).map((place) => place.replace(/^.*?: /s, ''))).toEqual(found),
);

test('A name that two records share is skipped, and an alias that differs only in case counts as the name', async () => {
  // Both Kelds lose their common name, but "Old Keld" still points to the first one alone. "The
  // Pier" is dropped as well, because a location has that name: the check covers all record types
  // together. The blank between the two commas must not become a term.
  const characters = [
    named('Keld', { id: '1', aliases: 'Old Keld, ,The Pier' }),
    named('Keld', { id: '2' }),
    named('Tamsin', { aliases: 'TAMSIN, The Pilot' }),
  ];
  const text = '<p>Keld and old Keld saw Tamsin, the pilot, at the pier.</p>';
  expect(await places(text, characters, { locations: [named('The Pier')] })).toEqual([
    'Keld (alias): old Keld',
    'Tamsin: Tamsin',
    'Tamsin (alias): the pilot',
  ]);
});

// Corvin belongs to no book and has no link, so he is left out, while Ysa gets in through her link
// to the chapter. Dace is linked too, but belongs to another book, and the link doesn't change
// that. Of the documents, the note and the part have types that aren't scanned, and the article
// lies outside the book.
test('Only the texts of the book count, and records that belong to it', async () => {
  const text = '<p>Tamsin, Corvin, Ysa and Dace</p>';
  // The link leads from the record to the chapter. The name serves as `sourceId` because `named`
  // uses it as the id.
  const link = (targetId: string) =>
    ({
      ...{ projectId: 'p', sourceType: 'character', sourceId: targetId },
      ...{ targetType: 'document', targetId: 'ebb' },
    }) as LinkRecord;
  const groups = await scan(
    [
      document('chapter', 'ebb', text),
      document('note', 'tides', text),
      document('part', 'one', text),
      document('scene', 'pier', text, 'ebb'),
      document('article', 'news', text, null),
    ],
    {
      characters: [
        named('Tamsin'),
        named('Corvin', { manuscriptId: null }),
        named('Ysa', { manuscriptId: null }),
        named('Dace', { manuscriptId: 'saltmarrow' }),
      ],
      links: [link('Ysa'), link('Dace')],
    },
  );
  expect(
    groups.map(({ entityLabel, occurrences }) => [entityLabel, ...occurrences.map((one) => one.documentId)]),
  ).toEqual([
    ['Tamsin', 'ebb', 'pier'],
    ['Ysa', 'ebb', 'pier'],
  ]);
});

test('An excerpt ends with its block, and says where it is cut', async () => {
  // This makes 100 characters, so the second Tamsin begins at 100 and its excerpt at 100 - 56 =
  // 44. That is the space after the ninth word, which leaves eleven words. The name ends the
  // block, so no ellipsis follows it.
  const long = 'word '.repeat(20);
  const groups = await scan([document('chapter', 'ebb', `<p>Tamsin  left.</p><p>${long}Tamsin</p>`)], {
    characters: [named('Tamsin')],
  });
  const [first, second] = selectStoryReferenceOccurrences(groups, 'all');
  expect(first?.excerpt).toBe('Tamsin left.');
  expect(second?.excerpt).toBe(`…${'word '.repeat(11)}Tamsin`);
});

/**
 * The results are compared as strings, so the order of these attributes matters. `text` differs
 * from `name` when a name spans text nodes: each piece gets its own span with the full name as its
 * label.
 */
const MENTION = (name: string, text = name) =>
  `<span data-entity-mention="true" data-entity-type="character" data-entity-id="${name}" data-label="${name}" class="entity-mention entity-mention--character">${text}</span>`;

// The stray `</div>` is missing from the expected result because the parser drops it, but what
// follows it must survive. Names in code stay unmarked.
test.each([
  [
    'several places of one text',
    '<p>Tamsin &amp; Tamsin, <a href="/x">Rook</a></p>',
    `<p>${MENTION('Tamsin')} &amp; ${MENTION('Tamsin')}, <a href="/x">${MENTION('Rook')}</a></p>`,
  ],
  [
    'a name across formatting',
    '<p>So <strong>Tamsin </strong>Vey</p>',
    `<p>So <strong>${MENTION('Tamsin Vey', 'Tamsin ')}</strong>${MENTION('Tamsin Vey', 'Vey')}</p>`,
  ],
  [
    'what stands behind a stray end tag',
    '<p>One</p></div><!-- kept --><p>Tamsin</p><figure data-author-image=""><img src="/a b.png" alt="x"></figure>',
    `<p>One</p><!-- kept --><p>${MENTION('Tamsin')}</p><figure data-author-image=""><img src="/a b.png" alt="x"></figure>`,
  ],
  [
    'no name in code',
    '<p><code>Tamsin</code> Rook</p><pre>Tamsin</pre>',
    `<p><code>Tamsin</code> ${MENTION('Rook')}</p><pre>Tamsin</pre>`,
  ],
])('Marking adds mentions and nothing else: %s', async (_, html, marked) => {
  // "Tamsin Vey" and "Tamsin" begin with the same word, so the row with formatting also shows that
  // the longer name wins across text nodes.
  const characters = ['Tamsin Vey', 'Tamsin', 'Rook'].map((name) => named(name));
  const groups = await scan([document('chapter', 'ebb', html)], { characters });
  const found = selectStoryReferenceOccurrences(groups, 'all');
  expect(applyStoryReferenceMarksToHtml(html, found)).toBe(marked);
});

// Each row replaces the chapter's text after the scan, so the stored ranges no longer point to
// plain text with the name in it. In the second row the name is still there, but inside a mention.
test.each([
  ['other words stand there', '<p>Corvin left.</p>'],
  ['it became a mention', `<p>${MENTION('Tamsin')} left.</p>`],
  ['it is gone', ''],
])('An occurrence is refused when %s', async (_, html) => {
  const groups = await scan([document('chapter', 'ebb', '<p>Tamsin left.</p>')], {
    characters: [named('Tamsin')],
  });
  const found = selectStoryReferenceOccurrences(groups, 'all');
  // `toThrow` compares the message, which `ReferencesRefused` sets to its reason.
  expect(() => applyStoryReferenceMarksToHtml(html, found)).toThrow('staleScan');
});

test('Marking never costs an empty line of preformatted text', async () => {
  // An HTML parser drops a line break directly after `<pre>`, so parsing this text and writing it
  // back would lose one of the two. Marking must throw instead, even though the name stands in
  // another block.
  const html = '<pre>\n\nRope</pre><p>Tamsin</p>';
  const groups = await scan([document('chapter', 'ebb', html)], { characters: [named('Tamsin')] });
  const found = selectStoryReferenceOccurrences(groups, 'all');
  expect(() => applyStoryReferenceMarksToHtml(html, found)).toThrow('must not change');
});
