// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { resolveWritingAnalysisDocuments } from '../ai/analysis/scope';
import { holdText, later, openTestSession } from '../session/testSession';
import { newDocument } from '../standIn/sample';
import { leaveRewrite } from './aiEdits';
import { createSessionCallbacks } from './callbacks';

const PASSAGE = { text: 'The tide went out.', selection: { from: 1, to: 19 } };

function write(answers: string[] = [], changes = {}) {
  const generate = answers.map((text) => ({ ...later<{ text: string }>(), text }));
  const prompts: string[] = [];
  const session = openTestSession(
    { activeSection: 'editor', activeBookId: 'low-water', selectedDocumentId: 'low-water-1', ...changes },
    {
      ai: {
        generateText: ({ prompt }) => generate[prompts.push(prompt) - 1]?.promise as never,
      },
    },
  );
  const { ctx, state } = session;
  ctx.store.subscribe(() => leaveRewrite(ctx, state()));
  const answer = async (at: number) => {
    generate[at]?.answer({ text: generate[at]?.text ?? '' });
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { ...session, prompts, answer, callbacks: createSessionCallbacks(ctx) };
}

test('a revision becomes the content of a document that is not open', async () => {
  const { callbacks, state } = write();
  const revise = (text: string, madeFrom?: string, documentId = 'low-water-2') =>
    callbacks.onApplyAIRevision({
      text,
      documentId,
      madeFrom: madeFrom === undefined ? madeFrom : ['', madeFrom],
    });
  const saved = await revise(' Ebb\n\nSalt & <wind>\nrope ');
  const content = '<p>Ebb</p>\n<p>Salt &amp; &lt;wind&gt;<br>rope</p>';
  expect(saved).toMatchObject({ content, wordCount: 5 });
  expect(state().documents.find(({ id }) => id === 'low-water-2')).toEqual(saved);
  expect([await revise('Ebb', undefined, 'gone'), await revise(' \n')]).toEqual([null, null]);
  // A text whose words have changed since the AI read it isn't replaced; changed formatting doesn't matter.
  expect(await revise('Flood', '<p>Ebb</p>')).toBe('changed');
  expect(await revise('Flood', content.replace('rope', '<em>rope</em>'))).toMatchObject({ wordCount: 1 });
});

test('a revision leaves the images of a document that is not open', async () => {
  const { callbacks, ctx } = write();
  const image = '<figure data-author-image="true"><img src="map.png"></figure>';
  ctx.store.setState(({ documents }) => ({
    documents: documents.map((held) => ({ ...held, content: `<p>Ebb</p>${image}<p>Flood</p>` })),
  }));
  const saved = await callbacks.onApplyAIRevision({ text: 'Calm', documentId: 'low-water-2' });
  expect(saved).toMatchObject({ content: `<p>Calm</p>\n${image}` });
});

test('the open document is revised in its editor, and only if everything could be saved', async () => {
  const { callbacks, state, ctx } = write();
  const revision = callbacks.onApplyAIRevision({ text: 'Ebb', documentId: 'low-water-1' });
  await new Promise((resolve) => setTimeout(resolve));
  expect(state().pendingInsertion).toMatchObject({
    documentId: 'low-water-1',
    text: 'Ebb',
    selection: { from: 0 },
  });
  ctx.store.setState(({ documents }) => ({
    documents: documents.map((held) =>
      held.id === 'low-water-1' ? { ...held, content: '<p>Ebb</p>' } : held,
    ),
  }));
  callbacks.onPendingInsertionApplied({ status: 'applied' });
  expect(await revision).toMatchObject({ content: '<p>Ebb</p>' });
  const endText = holdText('low-water-1');
  expect(await callbacks.onApplyAIRevision({ text: 'Flood', documentId: 'low-water-1' })).toBeNull();
  endText();
  expect(state().pendingInsertion).toBeNull();
});

test('a rewrite replaces the selection, and stays open if the selection has changed', async () => {
  const { callbacks, state, prompts, answer } = write([' The sea left. ']);
  void callbacks.onRewriteSelection(PASSAGE);
  callbacks.onReplaceSelection();
  expect([state().rewriteState?.isLoading, state().pendingInsertion]).toEqual([true, null]);
  expect(prompts[0]).toContain('\nPassage to rewrite:\nThe tide went out.\n');
  await answer(0);
  callbacks.onReplaceSelection();
  expect(state().pendingInsertion).toMatchObject({
    ...{ kind: 'rewrite', text: 'The sea left.', expectedText: PASSAGE.text, selection: PASSAGE.selection },
  });
  callbacks.onPendingInsertionApplied({ kind: 'rewrite', status: 'stale' });
  expect(state().rewriteState).toMatchObject({ replacementPending: false, replacementError: 'stale' });
  callbacks.onPendingInsertionApplied({ kind: 'rewrite', status: 'applied' });
  expect(state().rewriteState).toBeNull();
});

test('a rewrite that lacks its end is shown, but cannot replace the selection', async () => {
  const { ctx, state } = openTestSession(
    { activeSection: 'editor', activeBookId: 'low-water', selectedDocumentId: 'low-water-1' },
    { ai: { generateText: async () => ({ text: 'The sea', isCutOff: true }) as never } },
  );
  await createSessionCallbacks(ctx).onRewriteSelection(PASSAGE);
  expect(state().rewriteState).toMatchObject({ rewrittenText: 'The sea', replacementError: 'cut-off' });
});

test.each<[string, (session: ReturnType<typeof write>) => void]>([
  ['dismissed', ({ callbacks }) => callbacks.onDismissRewrite()],
  ['left for another chapter', ({ ctx }) => ctx.store.setState({ selectedDocumentId: 'low-water-2' })],
  [
    'left and come back to',
    ({ ctx }) => {
      ctx.store.setState({ selectedDocumentId: 'low-water-2' });
      ctx.store.setState({ selectedDocumentId: 'low-water-1' });
    },
  ],
])('the response to a rewrite that was %s is ignored', async (_, end) => {
  const session = write(['The sea left.']);
  void session.callbacks.onRewriteSelection(PASSAGE);
  end(session);
  await session.answer(0);
  expect([session.state().rewriteState, session.told]).toEqual([null, []]);
});

test('the author is told when a rewrite is not possible', async () => {
  const outside = write([], { selectedDocumentId: 'ferries' });
  await outside.callbacks.onRewriteSelection(PASSAGE);
  expect(outside.told).toEqual(['Rewrite is available only for text that belongs to the active book.']);
  const empty = write([' ']);
  void empty.callbacks.onRewriteSelection(PASSAGE);
  await empty.answer(0);
  expect([empty.state().rewriteState, empty.told]).toEqual([
    null,
    ['Could not rewrite selection. Check your AI provider settings.'],
  ]);
});

test('a style analysis reads the pages in book order, without those that contain no prose', () => {
  const page = (id: string, sortOrder: number, change = {}) =>
    newDocument({
      ...{ id, sortOrder, projectId: 'p', parentId: 'book', title: id },
      type: 'section',
      ...change,
    });
  const documents = [
    newDocument({ id: 'book', projectId: 'p', type: 'manuscript', title: 'Book' }),
    page('thanks', 0, { sectionKind: 'acknowledgements' }),
    page('one', 1, { type: 'part' }),
    page('ebb', 0, { type: 'chapter', parentId: 'one' }),
    page('verse', 2, { sectionKind: 'epigraph' }),
    page('preface', 3, { sectionKind: 'preface' }),
  ];
  const input = { documents, projectId: 'p', bookId: 'book', documentId: 'one' };
  const ids = (scope: 'book' | 'chapter', change = {}) =>
    resolveWritingAnalysisDocuments({ ...input, scope, ...change }).map(({ id }) => id);
  expect(ids('book')).toEqual(['preface', 'ebb', 'thanks']);
  expect([ids('chapter'), ids('chapter', { documentId: 'ebb' }), ids('book', { bookId: null })]).toEqual([
    [],
    ['ebb'],
    [],
  ]);
});
