/*
 * Checks when the editor's text and HTML reach the frame store, with fake timers so that each
 * interval can be stepped through exactly. Every test starts from a chapter that is loaded and
 * published, then reports typing or a change of document and reads the store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createEditorFeed } from './editorFeed';
import { createFrameStore } from './frameStore';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The selection has to come before the loaded content, because the feed takes the id selected at
 * that moment as the loaded one. Running the timers publishes "Loaded", so no timer is pending
 * when a test begins.
 */
function openChapter() {
  const frame = createFrameStore();
  const serialize = vi.fn(() => '<p>serialized</p>');
  const feed = createEditorFeed(frame, serialize);
  feed.documentSelected('one');
  feed.contentChanged('Loaded', '<p>Loaded</p>');
  vi.runAllTimers();
  return { frame, feed, serialize, text: () => frame.getState().editorPlainText.text };
}

test('while the author types, the rail gets the text every 250 ms, and no HTML is created', () => {
  // The keys come at 0, 100, up to 500 ms. The first starts a timer that publishes "key 3" at 250
  // ms, "key 4" starts another at 300 ms, and that one publishes "key 6" at 550 ms. If each key
  // restarted the timer, the text would still be "Loaded" here.
  const { feed, serialize, text } = openChapter();
  for (let key = 1; key <= 6; key++) {
    feed.contentChanged(`key ${key}`);
    vi.advanceTimersByTime(100);
  }
  expect(text()).toBe('key 6');
  feed.contentChanged('last');
  expect(text()).toBe('key 6');
  vi.advanceTimersByTime(250);
  expect(text()).toBe('last');
  expect(serialize).not.toHaveBeenCalled();
});

test('the preview is updated after a pause in typing, and at once for another chapter', () => {
  const { frame, feed, serialize } = openChapter();
  const preview = () => frame.getState().previewLiveContent;
  feed.previewShown(true);
  expect(preview()).toEqual({ documentId: 'one', content: '<p>serialized</p>' });
  serialize.mockReturnValue('<p>later</p>');
  // The second key at 1000 ms moves the update from 1250 to 2250 ms. At 2000 ms it is still
  // pending, and the single call of `serialize` is the one from showing the preview.
  feed.contentChanged('a');
  vi.advanceTimersByTime(1000);
  feed.contentChanged('ab');
  vi.advanceTimersByTime(1000);
  expect(frame.getState()).toMatchObject({ previewRefreshPending: true });
  expect(serialize).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(250);
  expect(preview()).toEqual({ documentId: 'one', content: '<p>later</p>' });

  feed.documentSelected('two');
  expect(preview()).toBeNull();
  feed.contentChanged('Two', '<p>Two</p>');
  expect(preview()?.documentId).toBe('two');
});

test('the text of the previous chapter is not used for the new one', () => {
  const { frame, feed } = openChapter();
  feed.contentChanged('typed in one');
  feed.documentSelected('two');
  // A late report without loaded HTML still belongs to "one", so it is dropped. The timer started
  // by the line before the selection was cleared by the selection itself, which leaves "Loaded" in
  // place.
  feed.contentChanged('typed in one!');
  vi.runAllTimers();
  expect(frame.getState().editorPlainText).toEqual({ documentId: 'one', text: 'Loaded' });
  feed.contentChanged('Two', '<p>Two</p>');
  vi.runAllTimers();
  expect(frame.getState().editorPlainText).toEqual({ documentId: 'two', text: 'Two' });
  expect(frame.getState().previewLiveContent).toBeNull();
});
