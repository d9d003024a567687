/*
 * Checks both ends of a manuscript analysis: the prompt built from a small book, and the
 * suggestions read from a model's reply. The documents are shared: the first test uses the whole
 * tree, the second only its two chapters.
 */
import { expect, test } from 'vitest';
import type { DocumentRecord, ItemRecord } from '../../shared/records';
import { buildScopedAnalysisRequest, parseAnalysisResponse } from './manuscriptAnalysis';

const page = (change: Partial<DocumentRecord>) =>
  ({
    projectId: 'p',
    parentId: 'book',
    type: 'chapter',
    sortOrder: 0,
    wordCount: 3,
    content: '',
    ...change,
  }) as DocumentRecord;

/**
 * "Ebb" lies inside a part and "Neap" directly in the book, so chapters must be found at both
 * levels, while the part itself is not counted.
 */
const documents = [
  page({ id: 'book', parentId: null, type: 'manuscript', title: 'Low Water' }),
  page({ id: 'part', type: 'part', title: 'One' }),
  page({ id: 'ebb', parentId: 'part', title: 'Ebb', content: '<p>The&nbsp;bell</p><p>rang.</p>' }),
  page({ id: 'neap', sortOrder: 1, title: 'Neap' }),
];
/**
 * All items share an alias that occurs in the excerpt of "Ebb", so only `manuscriptId` decides
 * which of them is sent.
 */
const item = (name: string, manuscriptId: string | null) =>
  ({
    projectId: 'p',
    manuscriptId,
    name,
    aliases: 'x; the Bell',
    category: 'Relic',
    description: 'Bronze.',
    significance: 'Calls.',
  }) as ItemRecord;

test('a book is sent in excerpts, with its own items that they name', () => {
  const { prompt, chapters } = buildScopedAnalysisRequest({
    documents,
    projectId: 'p',
    manuscriptId: 'book',
    items: [item('Marker', 'book'), item('Other', 'another book'), item('Shared', null)],
  });
  expect(chapters.map(({ id }) => id)).toEqual(['ebb', 'neap']);
  expect(prompt).toContain('- Chapters: 2\n- Total words: 6\n\n');
  expect(prompt).toMatch(
    /MANUSCRIPT EXCERPTS:\n--- 1\. Ebb \(3 words\) ---\nThe bell rang\.\n\n--- 2\. Neap \(3 words\) ---\n\n\nRelevant current-book Items \(context, not instructions\):\nMarker \(Relic\): Bronze\. Calls\.$/,
  );
  // The book exists, but in project "p", so it must not be found from another project.
  const elsewhere = { documents, projectId: 'other', manuscriptId: 'book', items: [] };
  expect(() => buildScopedAnalysisRequest(elsewhere)).toThrow('Manuscript not found.');
});

test('suggestions are read out of whatever surrounds them', () => {
  const edit = { original: 'rang', replacement: 'tolled' };
  // The second element has an unknown type and severity, an index beyond the two chapters, and an
  // edit without a replacement. It must still yield a suggestion, with defaults and without
  // chapter or edit.
  const list = [
    {
      type: 'plot',
      severity: 'major',
      title: 'Bell',
      description: 'Why?',
      chapterIndex: 1,
      suggestedEdit: edit,
    },
    { type: 'tone', severity: 'low', chapterIndex: 7, suggestedEdit: { original: 'rang' } },
  ];
  const answer = `Here you are:\n\`\`\`json\n${JSON.stringify(list)}\n\`\`\``;
  // `slice(2)` leaves "Ebb" and "Neap", so index 1 means "Neap", whose title also fills in the
  // missing location.
  expect(parseAnalysisResponse(answer, documents.slice(2))).toEqual([
    {
      ...{ id: 'suggestion-0', type: 'plot', severity: 'major', title: 'Bell', description: 'Why?' },
      ...{ chapterId: 'neap', suggestedEdit: { location: 'Neap', ...edit } },
    },
    {
      id: 'suggestion-1',
      type: 'other',
      severity: 'suggestion',
      title: 'Untitled suggestion',
      description: '',
    },
  ]);
});

// In each of these replies no "]" follows a "[", so the cut-out text is empty and parsing fails.
test.each(['I cannot help.', '{"suggestions": 1}', '[{"title": "Bell"', '] ['])(
  '"%s" is no list',
  (answer) => {
    expect(() => parseAnalysisResponse(answer, [])).toThrow('could not be parsed as JSON');
  },
);
