// @vitest-environment jsdom
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { SessionState } from '../../session/store';
import { openTestSession } from '../../session/testSession';
import { createSessionCallbacks } from '../callbacks';
import { createSidebarLayout } from '../sidebar/layout';
import { createEditorFeed } from './editorFeed';
import { createFrameStore, type FrameState } from './frameStore';
import {
  activateComment,
  closeQuickView,
  focusComment,
  followContextLink,
  openCharacterConnection,
  openFromMenu,
  openQuickView,
  openQuickViewPage,
  openStoryCollection,
  removeCommentMark,
  selectRightRailTab,
} from './railRouting';
import { syncFrameWithSession } from './syncFrame';

/** A session in which the first chapter of a book is open, and the right sidebar hidden. */
function writeChapter(state: Partial<SessionState> = {}, shown: Partial<FrameState> = {}) {
  // The defaults come first, so a test can replace any of them through `state`, for example to
  // have no active book.
  const { ctx, told } = openTestSession({
    activeSection: 'editor',
    activeBookId: 'low-water',
    selectedDocumentId: 'low-water-1',
    ...state,
  });
  const frame = createFrameStore({ rightSidebarTab: 'comments', ...shown });
  const layout = createSidebarLayout();
  // The layout offers a toggle rather than a setter here, so its state is checked first. Toggling
  // blindly would open a sidebar that is hidden already.
  if (!layout.store.getState().rightCollapsed) layout.toggleRightCollapsed();
  // Replaces the real navigation, so that a test can see which page would be opened while the
  // session stays where it is.
  const onLinkNavigate = vi.fn(async () => {});
  const callbacks = { ...createSessionCallbacks(ctx), onLinkNavigate };
  // The serializer gives null, so the feed never gets any HTML from an editor.
  const session = { ctx, frame, layout, callbacks, feed: createEditorFeed(frame, () => null) };
  return {
    session,
    onLinkNavigate,
    told,
    rail: frame.getState,
    isHidden: () => layout.store.getState().rightCollapsed,
  };
}

// Runs callbacks at once, so that work put off until the next frame is done before a test looks at
// the result.
beforeEach(() => void vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw()));

// The book is remembered from `activeBookId` when its page opens the list. Coming from the menu
// clears it again, although the same book is still active.
test('the lists that a book page opens show only its records, until the author comes from the menu', () => {
  const { session, rail } = writeChapter();
  openStoryCollection(session, 'location');
  expect(rail().storyCollectionBookId).toBe('low-water');
  openFromMenu(session, 'worldbuilding');
  expect(rail().storyCollectionBookId).toBeNull();
});

test('closing the last of several records restores the state before the first', () => {
  const { session, rail } = writeChapter();
  document.body.innerHTML = '<button>mention</button><button>back</button>';
  const [mention, back] = document.querySelectorAll('button');
  mention?.focus();
  openQuickView(session, { type: 'character', id: 'mara' });
  back?.focus();
  // Changes the tab and the focus between the two records. If the second record saved its own
  // return state, closing it would lead to "notes" and the "back" button, not to "comments" and
  // "mention".
  session.frame.setState({ rightSidebarTab: 'notes' });
  openQuickView(session, { type: 'location', id: 'pier' });
  expect(rail().quickView?.ref.id).toBe('pier');
  closeQuickView(session);
  expect([rail().quickView, rail().rightSidebarTab, document.activeElement]).toEqual([
    null,
    'comments',
    mention,
  ]);
});

test('closing a record leaves whoever writes beside it in his field', () => {
  const { session } = writeChapter();
  document.body.innerHTML = '<button>connection</button><textarea></textarea>';
  document.querySelector('button')?.focus();
  openQuickView(session, { type: 'character', id: 'mara' });
  // The focus moves to a field after the record was opened. Returning it to the button that had it
  // before would take the author out of his text, so the return happens just when he isn't writing
  // elsewhere.
  document.querySelector('textarea')?.focus();
  closeQuickView(session);
  expect(document.activeElement).toBe(document.querySelector('textarea'));
});

test.each<[string, Partial<SessionState>, Partial<FrameState>]>([
  ['outside any book', { activeBookId: null }, {}],
  ['in focus mode', {}, { editorFocusMode: true }],
])('%s a record opens on its own page', (_, state, frame) => {
  // Each row removes one condition for showing a record beside the text: an active book, or an
  // editor outside focus mode. The link is then followed as ordinary navigation, with the same
  // type and id.
  const { session, rail, onLinkNavigate } = writeChapter(state, frame);
  followContextLink(session, 'character', 'mara');
  expect([rail().quickView, onLinkNavigate.mock.calls]).toEqual([null, [['character', 'mara']]]);
});

// The record has to be read before the quick view is cleared, as its type and id are what the
// navigation gets.
test('opening the full page of a record closes its quick view', () => {
  const { session, rail, onLinkNavigate } = writeChapter();
  openQuickView(session, { type: 'item', id: 'lamp' });
  openQuickViewPage(session);
  expect([rail().quickView, onLinkNavigate.mock.calls]).toEqual([null, [['item', 'lamp']]]);
});

describe('a link in a chapter', () => {
  // The two variants differ in `parentId` alone, which decides whether a note can be opened from
  // the current book: the one with another book's id is refused.
  const projectNote = { id: 'ferries', type: 'note' } as const;
  const otherNote = { ...projectNote, parentId: 'saltmarrow' };
  test.each<[string, string, object, string]>([
    ['to a note of the book', 'tides', {}, 'notes tides'],
    ['to a note of the project', 'ferries', projectNote, 'notes ferries'],
    ['to a note of another book', 'ferries', otherNote, 'refused'],
    ['to nothing', 'gone', {}, 'refused'],
    ['to a chapter', 'low-water-2', {}, 'page low-water-2'],
  ])('%s', (_, id, change, expected) => {
    const { session, rail, onLinkNavigate, isHidden, told } = writeChapter();
    // Reshapes a document of the test session for the row. With the id "gone" nothing matches, so
    // the link leads to a document that doesn't exist.
    session.ctx.store.setState(({ documents }) => ({
      documents: documents.map((held) => (held.id === id ? { ...held, ...change } : held)),
    }));
    followContextLink(session, 'document', id);
    // A link can end in one of three ways: a request to the notes tab, a call of the navigation,
    // or neither. They are folded into one string, such as "notes tides" or "page low-water-2", so
    // that a row can name its result.
    const request = rail().noteOpenRequest;
    const [page] = onLinkNavigate.mock.calls as unknown as [string, string][];
    const led = request
      ? `${rail().rightSidebarTab} ${request.noteId}`
      : page
        ? `page ${page[1]}`
        : 'refused';
    // The sidebar, hidden at the start, opens for a note and stays hidden otherwise. A message is
    // told exactly when the link was refused.
    expect([led, isHidden(), told]).toEqual([
      expected,
      !request,
      led === 'refused' ? ['Not available in this book'] : [],
    ]);
  });

  // The note id is the same both times, so the requests can differ in `sequence` alone. Equal
  // requests couldn't be told apart, and a second click on the link would go unnoticed.
  test('to the same note makes a new request each time', () => {
    const { session, rail } = writeChapter();
    followContextLink(session, 'document', 'tides');
    const first = rail().noteOpenRequest;
    followContextLink(session, 'document', 'tides');
    expect(rail().noteOpenRequest).not.toEqual(first);
  });
});

test("a character's connection is shown for that character until another tab is chosen", () => {
  const { session, rail } = writeChapter({ activeSection: 'characters', activeBookId: null });
  const mara = { id: 'mara', projectId: 'varnmoor', manuscriptId: 'low-water' };
  // A character of another project is ignored: the call has the same target as the next one and
  // differs in `projectId` alone.
  openCharacterConnection(session, 'secret', 'bell', { ...mara, projectId: 'sketches' });
  expect(rail().quickView).toBeNull();
  openCharacterConnection(session, 'secret', 'bell', mara);
  expect([rail().quickView?.ref.id, rail().characterConnectionScope?.characterId]).toEqual(['bell', 'mara']);
  // A note takes the place of the record in the sidebar, but the connection still belongs to the
  // same character, so the scope outlives the change.
  openCharacterConnection(session, 'document', 'tides', mara);
  expect([
    rail().quickView,
    rail().noteOpenRequest?.noteId,
    rail().characterConnectionScope?.characterId,
  ]).toEqual([null, 'tides', 'mara']);
  // Choosing a tab by hand ends both the request and the scope; otherwise the sidebar would stay
  // tied to the character.
  selectRightRailTab(session, 'assistant');
  expect([rail().noteOpenRequest, rail().characterConnectionScope]).toEqual([null, null]);
});

test('a comment clicked in the text opens the rail, and stays selected when another is deleted', () => {
  const { session, rail, isHidden } = writeChapter({}, { rightSidebarTab: 'assistant' });
  activateComment(session, 'a');
  expect([rail().rightSidebarTab, isHidden(), rail().focusedCommentId]).toEqual(['comments', false, 'a']);
  // Deleting "b" leaves its id for the removal of the mark and must not touch the selection of
  // "a". When "a" itself is deleted, the selection would point to nothing, so it is cleared.
  removeCommentMark(session, 'b');
  expect([rail().pendingCommentRemovalId, rail().focusedCommentId]).toEqual(['b', 'a']);
  removeCommentMark(session, 'a');
  expect(rail().focusedCommentId).toBeNull();
});

// The comment's passage is in the chapter's text, which isn't shown while the title page is
// selected. Focusing the comment therefore has to deselect that page.
test('a comment pressed beside the title page opens the text', () => {
  const { session, rail } = writeChapter({}, { generatedTitlePageSelected: true });
  focusComment(session, 'a');
  expect([rail().generatedTitlePageSelected, rail().focusedCommentId]).toEqual([false, 'a']);
});

test('a text or name from the assistant opens its chapter, if the title page is shown instead', () => {
  const { session, rail } = writeChapter();
  const { callbacks, frame } = session;
  // The callbacks are created from `ctx` and don't know the frame, so the title page can be
  // deselected only through this sync. It is stopped when the test ends.
  onTestFinished(syncFrameWithSession(session.ctx.store, frame, session.feed));
  for (const give of [
    () => callbacks.onInsertAIText('The tide turned.', 'low-water-1'),
    () => callbacks.onApplyChapterMetadata({ title: 'Low tide', subtitle: '' }),
  ]) {
    // Set again for each callback, since the one before has already cleared it.
    frame.setState({ generatedTitlePageSelected: true });
    give();
    expect(rail().generatedTitlePageSelected).toBe(false);
  }
});

test('a chapter opened from another section takes the place of the title page', () => {
  const { session, rail } = writeChapter({}, { generatedTitlePageSelected: true });
  onTestFinished(syncFrameWithSession(session.ctx.store, session.frame, session.feed));
  // The same chapter is opened again after a detour, so it is the move between sections, not
  // another document, that has to end the title page.
  session.callbacks.onSectionChange('notes');
  session.callbacks.onOpenDocument('low-water-1');
  expect([session.ctx.store.getState().activeSection, rail().generatedTitlePageSelected]).toEqual([
    'editor',
    false,
  ]);
});

test('the generated title page that an author has chosen is printed until another book is opened', () => {
  const { session, rail } = writeChapter({}, { titlePagePrintMode: 'force-generated' });
  const { store } = session.ctx;
  onTestFinished(syncFrameWithSession(store, session.frame, session.feed));
  session.callbacks.onSectionChange('manuscripts');
  // Opening the book leads to its "project" page. The section changes but the book doesn't, so
  // "force-generated" is kept; with "ebb" another book becomes active and the mode falls back to
  // "auto".
  session.callbacks.onOpenDocument('low-water');
  expect([store.getState().activeSection, rail().titlePagePrintMode]).toEqual(['project', 'force-generated']);
  session.callbacks.onActiveBookChange('ebb');
  expect(rail().titlePagePrintMode).toBe('auto');
});
