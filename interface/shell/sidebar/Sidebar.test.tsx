// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { openTestSession } from '../../session/testSession';
import { click, drawPage } from '../../standIn/testPage';
import { createSessionCallbacks } from '../callbacks';
import { createEditorFeed } from '../frame/editorFeed';
import { createFrameStore } from '../frame/frameStore';
import { SessionProvider } from '../useSession';
import { createSidebarLayout } from './layout';
import { Sidebar } from './Sidebar';

test('after a look at the title page, the chapter opens where the author was writing, not at a comment', async () => {
  Element.prototype.scrollIntoView = () => {}; // missing in jsdom
  // The sidebar shows the book's pages only if the editor is active and a document of a book is
  // selected; otherwise the navigation menu would be drawn, without the button clicked below.
  const { ctx } = openTestSession({ activeSection: 'editor', selectedDocumentId: 'low-water-1' });
  // Some modules call `window.lorewick` directly, so it must be the same bridge as in the context.
  Object.assign(window, { lorewick: ctx.bridge });
  // Starts with a focused comment, so that the null expected at the end can only come from the
  // click.
  const frame = createFrameStore({ focusedCommentId: 'lamp', commentFocusNonce: 1 });
  const session = {
    ...{ ctx, frame, callbacks: createSessionCallbacks(ctx) },
    ...{ layout: createSidebarLayout(), feed: createEditorFeed(frame, () => null) },
  };
  await drawPage(
    <SessionProvider value={session}>
      <Sidebar />
    </SessionProvider>,
  );
  // Compares just the start of the text, as the button may contain more than its title.
  const titlePage = [...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent?.startsWith('Title Page'),
  );
  await click(titlePage as HTMLElement);
  expect(frame.getState()).toMatchObject({ generatedTitlePageSelected: true, focusedCommentId: null });
});
