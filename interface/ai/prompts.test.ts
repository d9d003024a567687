import { expect, test } from 'vitest';
import { resolveAIBookScope } from '../../shared/books/bookStory';
import type { DocumentRecord, StoryMemoryRecord, StyleProfileRecord } from '../../shared/records';
import { newDocument } from '../standIn/sample';
import { buildBlogPlatformStylePrompt } from './assistant/taskPrompts';
import { canUseBookScope } from './context';
import { truncateText } from './contextBlocks';
import { selectRelevantAIMemories } from './memory';
import {
  buildContinueScenePrompt,
  buildEditorAssistantPrompt,
  buildWorkspaceAssistantPrompt,
} from './prompts';

const page = (change: Partial<DocumentRecord> & Pick<DocumentRecord, 'id' | 'type'>) =>
  newDocument({ projectId: 'p', parentId: 'book', title: change.id, ...change });

const chapter = page({
  id: 'Ebb',
  type: 'chapter',
  parentId: 'One',
  wordCount: 1200,
  content: '<p>The <b>b</b>ell.</p>',
});
const documents = [
  page({ id: 'book', type: 'manuscript', parentId: null, title: 'Low Water' }),
  page({ id: 'One', type: 'part' }),
  chapter,
  page({ id: 'Neap', type: 'chapter', sortOrder: 1 }),
  page({ id: 'Tides', type: 'note', wordCount: 3, content: '<p>Neap on Monday.</p>' }),
  page({ id: 'other', type: 'manuscript', parentId: null }),
  page({ id: 'Elsewhere', type: 'chapter', parentId: 'other', wordCount: 2, content: '<p>Secret text.</p>' }),
];
const bookScope = resolveAIBookScope({ documents, manuscriptId: 'book' });
const memory = (content: string, change: Partial<StoryMemoryRecord> = {}): StoryMemoryRecord => ({
  ...{ id: content, projectId: 'p', manuscriptId: 'book', category: 'other', content },
  ...{ createdAt: '', updatedAt: '2026-01-01T00:00:00Z', ...change },
});
const memories = [memory('Tam is  fourteen.'), memory('Of another book.', { manuscriptId: 'other' })];
const profile = (...sourceDocumentIds: string[]) =>
  ({ projectId: 'p', sourceDocumentIds, summary: 'Long sentences.' }) as unknown as StyleProfileRecord;

test('a question about a book takes along that book and nothing else', () => {
  const prompt = buildWorkspaceAssistantPrompt('What next?', null, bookScope, profile('Ebb'), memories);
  expect(prompt).toContain(
    [
      'Workspace: Untitled workspace',
      'Active book: Low Water',
      'Book words: 1,203',
      'Chapters: 2',
      '',
      'Book structure:',
      '- Low Water: 2 chapters, 0 front/back sections, 1,200 words',
      '  - Part: One → Ebb (1200w)',
      '  - Neap (0w, chapter)',
    ].join('\n'),
  );
  expect(prompt).toContain('### Ebb (chapter)\nThe bell.\n\n### Tides (note)\nNeap on Monday.');
  expect(prompt).toMatch(
    /Long sentences\.\n\nConfirmed memory for this book:\n- \[Other\] Tam is fourteen\.\n\nUser question:\nWhat next\?$/,
  );
  expect(prompt).not.toMatch(/Secret|Elsewhere|another book/);
});

test('without a book nothing of any book is sent', () => {
  const prompt = buildWorkspaceAssistantPrompt('What next?', null, null, profile('Ebb'), memories);
  expect(prompt).not.toMatch(/Low Water|Tam|Long sentences/);
});

test.each([
  ['chapter', 'this chapter only', /Words: 1,200\n\nContent:\nThe bell\.\n/],
  [
    'book',
    'book context (structure and selected excerpts)',
    /Book: Low Water\n- Part: One\n {2}- Ebb \(chapter, 1,200 words, \w+\) \[CURRENT\]\n {4}Excerpt: The bell\.\n- Neap \(chapter, 0 words, \w+\)\n/,
  ],
] as const)('a question in the editor may be about the %s', (scope, label, context) => {
  const ask = (document: DocumentRecord) =>
    buildEditorAssistantPrompt({
      ...{ userPrompt: 'Why?', document, project: null, styleProfile: profile('Ebb', 'Elsewhere') },
      ...{ scope, bookScope },
    });
  expect(ask(chapter)).toContain(`Context scope: ${label}`);
  expect(ask(chapter)).toMatch(context);
  // A style profile made from two books is used for neither.
  expect(ask(chapter)).toContain('Match only the supplied writing.\n\n\nManuscript context:');
  const outside = documents.find(({ id }) => id === 'Elsewhere') as DocumentRecord;
  expect(ask(outside)).toContain('Manuscript context:\n(No book context is available for this request.)\n');
  expect(ask(outside)).not.toContain('Secret');
});

test('a continuation is as long as was asked, and knows the book only for the end of the book', () => {
  const ask = (length: object) =>
    buildContinueScenePrompt({
      document: chapter,
      bookScope,
      sceneText: 'It rang.',
      styleProfile: null,
      ...length,
    });
  expect(ask({ targetWords: 1500 })).toContain('- Write approximately 1500 words.');
  expect(ask({})).toMatch(/closely as possible\.\n\n\nCurrent scene:\nIt rang\.\n\nContinue the scene:$/);
  expect(ask({ mode: 'complete-book' })).toMatch(
    /\n\nBook context:\nBook: Low Water\n.*\n\nCurrent scene:\n/s,
  );
});

test('a post is adapted from its text', () => {
  const prompt = buildBlogPlatformStylePrompt(chapter, 'medium', null);
  expect(prompt).toMatch(
    /Adapt this post for Medium:.*Post title: Ebb\n\nCurrent post:\nThe bell\.\n\nRevised/s,
  );
});

test('only pages of a book take the book along', () => {
  const allowed = documents.filter((document) => canUseBookScope(document, documents));
  expect(allowed.map(({ id }) => id)).toEqual(['book', 'One', 'Ebb', 'Neap', 'other', 'Elsewhere']);
  expect(canUseBookScope(page({ id: 'loose', type: 'chapter', parentId: null }), documents)).toBe(false);
});

test.each([
  ['The bell rings at the third marker', 'bell|old rule'],
  ['Where is Oriel', 'old rule'],
  ['the and this', 'Oriole|old rule|bell|Tam'],
  ['Πού είναι η καμπάνα;', 'Χτυπά η Καμπάνα.|old rule'],
])('"%s" calls to mind %s', (query, expected) => {
  const day = (number: number) => ({ updatedAt: `2026-01-0${number}T00:00:00Z` });
  const known = [
    memory('Tam', day(1)),
    memory('bell', { ...day(2) }),
    memory('old rule', { ...day(3), category: 'continuity' }),
    memory('Oriole', day(4)),
    memory('Χτυπά η Καμπάνα.', { updatedAt: '2025-01-01T00:00:00Z' }),
  ];
  const found = selectRelevantAIMemories(known, query).map(({ content }) => content);
  expect(found.join('|')).toBe(expected);
});

test.each([
  [' one two ', 7, 'one two'],
  ['one two', 4, 'one…'],
])('"%s" is cut to %i characters', (text, length, cut) => expect(truncateText(text, length)).toBe(cut));
