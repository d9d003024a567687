// @vitest-environment jsdom
import { act, Suspense } from 'react';
import { expect, test } from 'vitest';
import { openTestSession } from '../../session/testSession';
import { button, click, drawPage } from '../../standIn/testPage';
import { createSessionCallbacks } from '../callbacks';
import { createEditorFeed } from '../frame/editorFeed';
import { createFrameStore } from '../frame/frameStore';
import { createSidebarLayout } from '../sidebar/layout';
import { SessionProvider } from '../useSession';
import { Editor } from './Editor';

// Guards the difference between the active book and the book of the open text, which part ways
// when a text is opened from elsewhere.
test('the way back leads to the book that the text belongs to, also if another one is active', async () => {
  const { ctx, told, state } = openTestSession({
    ...{ activeSection: 'editor', activeBookId: 'low-water', selectedDocumentId: 'ferries' },
  });
  Object.assign(window, { lorewick: ctx.bridge });
  const frame = createFrameStore();
  const session = {
    ...{ ctx, frame, callbacks: createSessionCallbacks(ctx) },
    ...{ layout: createSidebarLayout(), feed: createEditorFeed(frame, () => null) },
  };
  await import('./WritingPage'); // otherwise it would load after the test has looked
  await drawPage(
    <SessionProvider value={session}>
      <Suspense>
        <Editor />
      </Suspense>
    </SessionProvider>,
  );
  expect(document.body.textContent).not.toContain('Low Water'); // the post is in no book
  // Only the selection changes here. The active book is still `low-water`, so a button named
  // Saltmarrow can come only from resolving the selected document to its own book.
  await act(async () => ctx.store.setState({ selectedDocumentId: 'saltmarrow-1' }));
  await click(button('Saltmarrow'));
  // One click has to change both the section and the active book; checking the section alone would
  // also pass if the page of `low-water` opened.
  expect([state().activeSection, state().activeBookId, told]).toEqual(['project', 'saltmarrow', []]);
});
