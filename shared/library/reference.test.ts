import { describe, expect, test } from 'vitest';
import type { CharacterRecord, ItemRecord } from '../records';
import { buildStoryEntityMentionItems } from '../storybible/mentionItems';
import { referenceMentionTargets, sanitizeReferenceHtml } from './referenceHtml';
import { normalizeReferenceSearch, referenceDisplayTitle, referencePlainText } from './referenceText';

const mention = (bookId: string, extra = '') =>
  `<span class="x" data-reference-mention="true" data-entity-type="character" data-entity-id="c"
    data-project-id="p" data-manuscript-id="${bookId}"${extra}>Ann</span>`.replace(/\s+/g, ' ');

describe('The HTML of a reference', () => {
  test.each([
    ['<h1>A <b>b</b> <i>i</i></h1>', 'A <strong>b</strong> <em>i</em>'],
    ['<p onclick="x()" style="color:red">a<br/>b &amp; "c"</p>', '<p>a<br>b &amp; "c"</p>'],
    ['a<script>x()</script><img src=x onerror=x()><svg><text>y</text></svg>b', 'ab'],
    [
      '<a href="EXAMPLE.org">x</a>',
      '<a href="https://example.org/" target="_blank" rel="noopener noreferrer">x</a>',
    ],
    ['<a href="javascript:x()">x</a>', 'x'],
    ['<ol start="03"><li>a</li></ol><ol start="0"></ol>', '<ol start="3"><li>a</li></ol><ol></ol>'],
  ])('%s', (html, clean) => {
    expect(sanitizeReferenceHtml(html)).toBe(clean);
    expect(sanitizeReferenceHtml(clean)).toBe(clean);
  });

  test('keeps a mention with only what it needs, and only where mentions are kept', () => {
    const kept = sanitizeReferenceHtml(mention('b', ' data-document-type=""'), true);
    expect(kept).toBe(
      '<span data-reference-mention="true" data-entity-mention="true" data-project-id="p" ' +
        'data-manuscript-id="b" data-entity-type="character" data-entity-id="c" data-label="">Ann</span>',
    );
    expect(referenceMentionTargets(`<p>${kept}</p>`)).toEqual([
      { projectId: 'p', manuscriptId: 'b', entityType: 'character', entityId: 'c' },
    ]);
    expect(sanitizeReferenceHtml(mention('b'))).toBe('Ann');
    expect(sanitizeReferenceHtml(mention(' '), true)).toBe('Ann');
  });
});

test('A reference reads as its text, and without a title by its first line', () => {
  expect(referencePlainText(' a ')).toBe(' a ');
  expect(referencePlainText(`<p>a</p><p>${mention('b')}</p>`, 'html')).toBe('a\nAnn');
  expect(referenceDisplayTitle({ title: ' ', content: ' \r\n  first words ' })).toBe('first words');
  expect(referenceDisplayTitle({ title: 'x'.repeat(200), content: '' })).toHaveLength(160);
  expect(normalizeReferenceSearch('ΛΌΓΟΣ')).toBe(normalizeReferenceSearch('λόγος'));
});

test('The mention menu offers six of a kind and says by which other name a character was found', () => {
  const character = (name: string, aliases = '') =>
    ({ id: name, name, aliases, color: '#fff' }) as CharacterRecord;
  const labels = (query: string, ...characters: CharacterRecord[]) =>
    buildStoryEntityMentionItems(query, characters, []).map(({ label }) => label);
  expect(labels(' ann', character('Anna', 'Nan, Annabelle'))).toEqual(['Anna (Annabelle)']);
  expect(labels('anna', character('Anna', 'ANNA'))).toEqual(['Anna']);

  const seven = [...'gfedcba'].map((name) => character(name));
  const linkedCharacterIds = new Set(['a']);
  const offered = buildStoryEntityMentionItems('', seven, [], { linkedCharacterIds });
  expect(offered.map(({ id }) => id)).toEqual([...'bcdef']);

  const item = (id: string, manuscriptId: string | null) =>
    ({ id, name: 'Ring', aliases: 'The One', projectId: 'p', manuscriptId }) as ItemRecord;
  const items = [item('other', 'b2'), item('shared', null), item('own', 'b')];
  const found = buildStoryEntityMentionItems('the one', [], [], { items, projectId: 'p', manuscriptId: 'b' });
  expect(found).toEqual([{ id: 'own', label: 'The One', entityType: 'item' }]);
});
