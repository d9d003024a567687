// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { StyleProfileRecord } from '../../../shared/records';
import { sampleDocuments } from '../../standIn/sample';
import { button, click, drawPage, redraw } from '../../standIn/testPage';
import { WritingAnalysisPanel, type WritingAnalysisPanelProps } from './WritingAnalysisPanel';

const documents = sampleDocuments();
const onAnalyzeStyle = vi.fn<WritingAnalysisPanelProps['onAnalyzeStyle']>();
/**
 * Later spreads win, so a test names only the properties in which it differs from a panel with an
 * open chapter, a book and every check enabled.
 */
const panel = (change: Partial<WritingAnalysisPanelProps> = {}) => (
  <WritingAnalysisPanel
    {...{ documents, projectId: 'varnmoor', bookId: 'low-water', documentId: 'low-water-1' }}
    {...{ editorPlainText: 'Not yet.', styleProfile: null, onAnalyzeStyle }}
    {...{ styleAnalyzerEnabled: true, grammarCheckEnabled: true, showPacing: true }}
    {...change}
  />
);
/**
 * The cast lets the tests omit fields of the record that they do not need.
 */
const profile = (change: Partial<StyleProfileRecord> = {}) =>
  ({
    ...{ projectId: 'varnmoor', sourceDocumentIds: ['low-water-1'], wordCount: 1050, tone: null },
    ...{ averageSentenceLength: 12, sentenceCount: 87, paragraphCount: 9 },
    ...{ commonPhrases: ['the tide', 'the bell', 'a boat'], overusedWords: [] },
    ...change,
  }) as StyleProfileRecord;
const shows = (text: string) => document.body.textContent?.includes(text);

// Also drops a rejection that was queued but not used, so that no test inherits calls or failures
// from the one before.
beforeEach(() => onAnalyzeStyle.mockReset());

// Each row holds a name, the change to the profile, the texts that must appear and those that must
// not. The rows for 50 and 49 words pin both sides of the limit. The row for other documents names
// one source, as the valid profile does, so only its id can rule it out.
test.each<[string, Partial<StyleProfileRecord>, string[], string[]]>([
  ['is shown', {}, ['1,050 words analyzed · balanced', '12.0', 'Phrases: the tide, the bell'], ['a boat']],
  ['of 50 words is shown', { wordCount: 50 }, ['50 words'], ['Keep writing']],
  ['of 49 words is too short', { wordCount: 49 }, ['Keep writing'], ['49', 'Recurring']],
  ['of other documents is not shown', { sourceDocumentIds: ['low-water'] }, ['Keep writing'], ['1,050']],
  ['of nothing that recurs', { commonPhrases: [] }, ['87'], ['Recurring', 'at least three times']],
])('a profile %s', async (_, change, shown, hidden) => {
  await drawPage(panel({ styleProfile: profile(change) }));
  // Comparing the lists of offending texts with empty ones makes a failure name the texts that
  // were missing or should have been hidden.
  expect([shown.filter((text) => !shows(text)), hidden.filter(shows)]).toEqual([[], []]);
});

test('without a text or a book there is nothing to press', async () => {
  await drawPage(panel({ documentId: null, bookId: null, editorPlainText: '' }));
  const names = ['Current Document', 'Whole Book', 'Analyze', 'Check pace', 'Run check'];
  expect(names.map((name) => button(name).disabled)).toEqual(names.map(() => true));
  expect(shows('0 prose documents')).toBe(true);
});

test('a failed analysis is told until the author tries again or chooses another scope', async () => {
  await drawPage(panel());
  // Only the first call fails. The second, for the whole book, resolves to undefined.
  onAnalyzeStyle.mockRejectedValueOnce(new Error('Draft save is incomplete.'));
  await click(button('Analyze'));
  expect(shows('Style analysis could not run on the current library.')).toBe(true);
  await click(button('Whole Book'));
  expect(shows('Style analysis could not run')).toBe(false);
  await click(button('Analyze'));
  // Exactly two calls: choosing a scope removes the message but starts no analysis by itself.
  expect(onAnalyzeStyle.mock.calls).toEqual([['chapter'], ['book']]);
});

test('findings about the pace go with the next word, those about wording stay until the next check', async () => {
  await drawPage(panel({ editorPlainText: 'Not not yet.' }));
  await click(button('Check pace'));
  await click(button('Run check'));
  // Three words and a full stop are still a very short paragraph, and "Not not" is a repeated
  // word, so one text yields a finding of both kinds.
  expect([shows('Very short paragraph'), shows('Repeated word "Not"')]).toEqual([true, true]);
  // After a save, documents have another `updatedAt` but the same text.
  const stored = documents.map((document) => ({ ...document, updatedAt: 'later' }));
  // The records are new objects with equal text, so findings must not depend on their identity.
  await redraw(panel({ editorPlainText: 'Not not yet.', documents: stored }));
  expect(shows('Very short paragraph')).toBe(true);
  // The fourth word lifts the paragraph over the limit of three. The repeated word is still there,
  // and its finding must survive the edit.
  await redraw(panel({ editorPlainText: 'Not not yet. No' }));
  expect([shows('Very short paragraph'), shows('Repeated word "Not"')]).toEqual([false, true]);
});
