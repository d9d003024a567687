// @vitest-environment jsdom
import { EditorContent } from '@tiptap/react';
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { toAuthorMediaUrl } from '../../../shared/text/authorImage';
import { button, click, drawPage } from '../../standIn/testPage';
import { editorWith } from '../document/testEditor';
import { serializeRichTextHtml } from '../document/writeHtml';
import { ImageSelectionToolbar } from './ImageSelectionToolbar';
import { loadImageDataUrl } from './imageDataUrls';
import { applyCachedAuthorImagesInHtml } from './previewImages';

/**
 * Stands in for the two calls of the host that these tests reach.
 */
const media = { get: vi.fn(), readImageDataUrl: vi.fn() };
// Resets the mocks, but not the cache of data URLs, which lives in its module for the whole run.
// Tests that count or compare reads therefore need paths of their own.
beforeEach(() => {
  Object.assign(window, { lorewick: { media } });
  // The path is part of the answer, so an assertion can tell which file was read.
  media.readImageDataUrl.mockReset().mockImplementation(async (path: string) => `data:image/png,${path}`);
  media.get.mockReset();
});

test('an image is read once for all views, and again only after a failure', async () => {
  // Only the first read fails. Both simultaneous calls get null from it because they share one
  // request.
  media.readImageDataUrl.mockRejectedValueOnce(new Error('busy'));
  expect(await Promise.all([loadImageDataUrl('/once.png'), loadImageDataUrl('/once.png')])).toEqual([
    null,
    null,
  ]);
  // The media address and the plain path lead to the same cache entry.
  const address = toAuthorMediaUrl('/once.png');
  expect(await loadImageDataUrl(address)).toBe('data:image/png,/once.png');
  expect(await loadImageDataUrl('/once.png')).toBe('data:image/png,/once.png');
  // Two reads for four calls: the shared one that failed and the retry. The last call was answered
  // from the cache.
  expect(media.readImageDataUrl.mock.calls).toEqual([['/once.png'], ['/once.png']]);
});

test('a preview shows images at once by their address, and from the cache when they are read', async () => {
  // The first image has an empty file path and a `data:` source, so it must pass through
  // unchanged. The figure's path contains `&` and spaces to check the encoding.
  const html =
    '<p><img src="data:x" data-file-path=""></p><figure data-author-image="" data-file-path="/a &amp; b.png"><img src="old"></figure>';
  const source = (shown: string) => /<figure.*<img src="([^"]*)"/.exec(shown)?.[1];
  expect(source(applyCachedAuthorImagesInHtml(html))).toBe('lorewick-media://asset/%2Fa%20%26%20b.png');
  await loadImageDataUrl('/a & b.png');
  // The `&` is escaped again because the result is serialized HTML.
  expect(source(applyCachedAuthorImagesInHtml(html))).toBe('data:image/png,/a &amp; b.png');
  expect(applyCachedAuthorImagesInHtml(html)).toContain('<img src="data:x"');
  // HTML without either marker is returned as it is. Parsing and serializing it would have added
  // quotes around `a`.
  expect(applyCachedAuthorImagesInHtml('<img src=a>')).toBe('<img src=a>');
});

test('a figure that knows only its media id finds its file, and undo does not lose it again', async () => {
  media.get.mockResolvedValue({ filePath: '/found.png' });
  const editor = editorWith('<figure data-author-image data-media-id="m"></figure><p>a</p>');
  await drawPage(<EditorContent editor={editor} />);
  // Lets the pending lookup finish and its result be rendered.
  await act(async () => {});
  expect(serializeRichTextHtml(editor)).toContain('data-file-path="/found.png"');
  expect(document.querySelector('.author-image-frame img')?.getAttribute('src')).toBe(
    toAuthorMediaUrl('/found.png'),
  );
  // The path was filled in without an undo step, so undoing can't take it away.
  expect(editor.can().undo()).toBe(false);
});

test('leaving full width by the toolbar gives the width of the last image that was not full', async () => {
  const figure = (align: string, width: number) =>
    `<figure data-author-image data-file-path="/a.png" data-align="${align}" data-width-percent="${width}"></figure>`;
  const editor = editorWith(`${figure('left', 40)}${figure('full', 60)}<p>a</p>`);
  await drawPage(<ImageSelectionToolbar editor={editor} />);
  // The selection isn't on an image yet.
  expect(document.querySelector('[role="toolbar"]')).toBeNull();
  // Selecting the left image first makes the toolbar remember 40. The full image comes next, at
  // position 1, as a figure takes up one position.
  act(() => void editor.commands.setNodeSelection(0));
  act(() => void editor.commands.setNodeSelection(1));
  // The image is full already, so this press leaves full width. It gets 40, not its own stored 60.
  await click(button('Full'));
  expect(editor.state.doc.child(1).attrs).toMatchObject({ align: 'center', wrap: 'none', widthPercent: 40 });
  await click(button('25%'));
  expect(editor.state.doc.child(1).attrs.widthPercent).toBe(25);
});

// Both views have to offer the same button, whose text names the next action and so changes with
// each click.
test.each([
  ['on the picture', EditorContent],
  ['above the text', ImageSelectionToolbar],
])('the button %s takes the text away from beside it, and back', async (_, View) => {
  const editor = editorWith(
    '<figure data-author-image data-file-path="/a.png" data-align="left" data-wrap="text"></figure><p>a</p>',
  );
  await drawPage(<View editor={editor} />);
  await act(async () => void editor.commands.setNodeSelection(0));
  await click(button('No wrap'));
  // Only the wrap changes; the alignment stays.
  expect(editor.state.doc.child(0).attrs).toMatchObject({ align: 'left', wrap: 'none' });
  await click(button('Wrap text (beta)'));
  expect(editor.state.doc.child(0).attrs).toMatchObject({ align: 'left', wrap: 'text' });
});
