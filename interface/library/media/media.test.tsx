// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { MediaAssetRecord } from '../../../shared/records';
import { changeUnsavedTexts } from '../../editor/saving/workspaceAutosave';
import { holdText } from '../../session/testSession';
import { newDocument } from '../../standIn/sample';
import { answerQuestion, button, click, drawPage, enter, field } from '../../standIn/testPage';
import { MediaPage } from './MediaPage';

// Replaces the real autosave, so that the deletion test can take the function passed to
// changeUnsavedTexts and try it on a text of its own.
vi.mock('../../editor/saving/workspaceAutosave', () => ({ changeUnsavedTexts: vi.fn() }));

/**
 * The images the simulated host holds. Tests change this list directly to act as if something had
 * happened outside the page.
 */
let assets: MediaAssetRecord[];
const asset = (title: string): MediaAssetRecord => ({
  id: title,
  projectId: 'p',
  title,
  filePath: `/w/media/${title}.png`,
  mimeType: 'image/png',
  createdAt: '2026-01-02T12:00:00Z',
  updatedAt: '2026-01-02T12:00:00Z',
});
const listPage = ({ offset = 0, limit = 60 }) => ({
  assets: assets.slice(offset, offset + limit),
  total: assets.length,
  ...{ offset, limit, hasMore: offset + limit < assets.length },
});
const figure = (id: string) => `<figure data-author-image="true" data-media-id="${id}"><img></figure>`;
/**
 * Ebb and Neap show Photo 3, Flow shows Photo 4. Deleting Photo 3 must therefore name the first
 * two and leave the third out.
 */
const documents = ['Ebb', 'Neap', 'Flow'].map((title, at) =>
  newDocument({ projectId: 'p', type: 'chapter', title, content: figure(`Photo ${at < 2 ? 3 : 4}`) }),
);
/**
 * Collects the steps of a deletion in the order in which they happen.
 */
const happened: string[] = [];
const media = {
  listPage: vi.fn(async (input: object) => listPage(input)),
  delete: vi.fn(async ({ assetId, returnLimit }: { assetId: string; returnLimit: number }) => {
    happened.push('deleted');
    assets = assets.filter(({ id }) => id !== assetId);
    // The host returns at most 200 images.
    return { assets: listPage({ limit: Math.min(returnLimit, 200) }).assets, strippedDocumentCount: 2 };
  }),
  rename: vi.fn(async ({ assetId, title }: { assetId: string; title: string }) => ({
    ...asset(assetId),
    title,
  })),
  pickFiles: vi.fn(async () => ['/new.png']),
  // Puts the new image in front, as the first entry of the list, and returns nothing useful: the
  // page gets to see it through the reload that follows.
  import: async () => {
    assets = [asset('new'), ...assets];
    return [];
  },
};

beforeEach(() => {
  vi.clearAllMocks();
  happened.length = 0;
  assets = Array.from({ length: 250 }, (_, at) => asset(`Photo ${at}`));
  Object.assign(window, {
    lorewick: { media },
  });
  // Records when held texts are saved. A deletion has to save them first, so 'flushed' is expected
  // before 'deleted'.
  return holdText('note', async () => happened.push('flushed'));
});
/**
 * The database path must not be null here, or renaming and the change of unsaved texts would be
 * skipped.
 */
const draw = () =>
  drawPage(
    <MediaPage
      projectId="p"
      databasePath="/w/lorewick.db"
      documents={documents}
      onDocumentsOutdated={async () => void happened.push('reloaded')}
    />,
  );
const has = (text: string) => document.body.textContent?.includes(text) ?? false;

test('images come sixty at a time, each once, and an import shows the newest again', async () => {
  await draw();
  expect(has('Showing 60 of 250 images.')).toBe(true);
  // Moves every image back by one place. The page requested at offset 60 then begins with Photo
  // 59, which is already listed, so 59 new images make 119 of 251. The import adds one more and
  // goes back to the first 60 of 252.
  assets = [asset('newer'), ...assets];
  await click(button('Load more'));
  expect(has('Showing 119 of 251 images.')).toBe(true);
  await click(button('Import images'));
  expect([has('Showing 60 of 252 images.'), has('Image imported.')]).toEqual([true, true]);
});

test('files that are no images are named, and nothing is said to be imported', async () => {
  // Neither file is an accepted image, so the import ends before the host is called.
  media.pickFiles.mockResolvedValueOnce(['/garden.HEIC', '/plan.svg']);
  await draw();
  await click(button('Import images'));
  expect([has('Only PNG, JPEG, GIF and WebP images'), has('Image imported.')]).toEqual([true, false]);
});

test('a deleted image comes back from no text, and the others stay where they were', async () => {
  await draw();
  // The first 60 images grow to 120, 180, 240 and finally 250, which is more than the host returns
  // after a deletion.
  for (let page = 2; page <= 5; page++) await click(button('Load more'));
  await click(button('Delete Photo 3'));
  expect(await answerQuestion(true)).toContain('It also stands in 2 of your texts');
  expect(happened).toEqual(['flushed', 'deleted', 'reloaded']);
  // 249 images remain, of which the host returns 200. The other 49 come from the list that was
  // already loaded; without them the page would shrink to 200.
  expect(has('Showing 249 of 249 images.')).toBe(true);
  expect(has('Image deleted. Removed it from: Ebb, Neap. You can restore it in Activity.')).toBe(true);
  // The second argument is the function that cleans unsaved texts. It has to remove the figure of
  // Photo 3 and keep that of Photo 4.
  const strip = vi.mocked(changeUnsavedTexts).mock.lastCall?.[1];
  expect(strip?.(`<p>a</p>${figure('Photo 3')}${figure('Photo 4')}`)).toBe(`<p>a</p>${figure('Photo 4')}`);
});

test('a name that was not taken stays in its dialog', async () => {
  await draw();
  await click(button('Rename Photo 1'));
  await enter(field('Image name'), '  ');
  expect(button('Save').disabled).toBe(true);
  await enter(field('Image name'), ' Harbour ');
  let fail = (_: Error) => {};
  // Leaves the first save pending until fail is called, so the dialog can be examined while it is
  // saving. The next save uses the normal mock again and succeeds.
  media.rename.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)));
  await click(button('Save'));
  expect(button('Cancel').disabled).toBe(true); // the name would be lost if it is refused
  await act(async () => fail(new Error('The image workspace has changed.')));
  expect(document.querySelector('[role="alert"]')?.textContent).toBe(
    'The image could not be renamed. Try again.',
  );
  await click(button('Save'));
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  // The list still has the image in second place, now under the trimmed name.
  expect(document.querySelectorAll('li h2')[1]?.textContent).toBe('Harbour');
});

test('images that could not be read can be asked for again', async () => {
  // Only the first request fails. The list is then still null rather than empty, so the page must
  // show the error without claiming that there are no images.
  media.listPage.mockRejectedValueOnce(new Error('Busy.'));
  await draw();
  expect([has('Images could not be loaded.'), has('No images yet')]).toEqual([true, false]);
  await click(button('Try again'));
  expect([has('Images could not be loaded.'), has('Showing 60')]).toEqual([false, true]);
});
