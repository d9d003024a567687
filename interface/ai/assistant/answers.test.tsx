// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { newDocument } from '../../standIn/sample';
import { drawPage } from '../../standIn/testPage';
import { MarkdownBody } from './Answer';
import { chapterNeedsMetadata, parseChapterMetadataResponse } from './chapterMetadata';

test('an answer is drawn with the little Markdown that is known, and everything else as written', async () => {
  // Covers the borders of the known Markdown: adjacent lines join with a space, "-" and an
  // indented "*" make items of one list, and seven "#" are no heading. HTML, links, "__" and
  // numbered lists must come out as plain text.
  const answer = [
    '# The *bell*',
    'It rings',
    'twice: **loud** and *low*, 2 * 3, __never__.',
    '- <img src=x onerror="alert(1)">',
    '  * [here](javascript:alert(1)) & https://example.org',
    'After the list',
    '####### seven',
    '',
    '1. one',
  ].join('\n');
  await drawPage(<MarkdownBody body={answer} />);
  // Class names are removed so that styling does not affect the comparison. `innerHTML` escapes
  // "<" and "&" in text, which is why the expected string contains entities.
  const drawn = document.querySelector('div > div')?.innerHTML.replace(/ class="[^"]*"/g, '');
  expect(drawn).toContain(
    '<h4>The <em>bell</em></h4><p>It rings twice: <strong>loud</strong> and <em>low</em>, 2 * 3, __never__.</p>' +
      '<ul><li>&lt;img src=x onerror="alert(1)"&gt;</li><li>[here](javascript:alert(1)) &amp; https://example.org</li></ul>' +
      '<p>After the list ####### seven</p><p>1. one</p>',
  );
});

// With labels, either order works, and bold marks, quotes or backticks around a value are dropped.
// Without labels, the first line is the title and the rest is joined into the description; there
// the quotes inside the emphasis stay.
test.each([
  ['TITLE: The Bell\nDESCRIPTION: It rings.\nTwice.', 'The Bell', 'It rings.\nTwice.'],
  ['Sure!\r\n**Title:** "The Bell"\r\n**Description:** **It rings.**', 'The Bell', 'It rings.'],
  ['title:\n\n  `The Bell`', 'The Bell', ''],
  ['DESCRIPTION: It rings.\nTITLE: The Bell', 'The Bell', 'It rings.'],
  ['TITLE:\nDESCRIPTION: It rings.', '', 'It rings.'],
  ['*"The Bell"*\n\nIt rings.\n_Twice._', '"The Bell"', 'It rings. _Twice.'],
  [' ', '', ''],
])('%j names a chapter', (answer, title, description) => {
  expect(parseChapterMetadataResponse(answer)).toEqual({ title, description });
});

// Case and extra spaces do not matter in a default title, but "Chapter12" counts as a name. A real
// subtitle is enough for "Chapter 12" to count as named.
test.each([
  ['Untitled Chapter', '', true],
  ['chapter  12', '', true],
  ['', ' ', true],
  ['Chapter 12', 'In which it rings', false],
  ['Chapter12', '', false],
  ['Chapter 12 and more', '', false],
])('a chapter "%s" with the subtitle "%s" has no name yet: %s', (title, subtitle, expected) => {
  const document = newDocument({ id: 'a', projectId: 'p', type: 'chapter', title, subtitle });
  // The second value repeats each case as a note, which must never ask for a name.
  expect([chapterNeedsMetadata(document), chapterNeedsMetadata({ ...document, type: 'note' })]).toEqual([
    expected,
    false,
  ]);
});
