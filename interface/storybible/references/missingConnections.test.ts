// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../../shared/records';
import { holdText } from '../../session/testSession';
import { sampleDocuments } from '../../standIn/sample';
import { linkOccurrences, type OpenBook, scanBook } from './missingConnections';
import { selectStoryReferenceOccurrences } from './storyReferences';

/** Three chapters, each with the sentence "The tide went out of Orrinmere the way a guest leaves a long dinner." */
let held: DocumentRecord[];
/**
 * A function, so that each call reads the current `held`, including what `keep` or a test has put
 * there since.
 */
const book: OpenBook = { projectId: 'varnmoor', manuscriptId: 'low-water', documents: () => held };
/**
 * The one record that the fake host lists. Its name stands once in each chapter, so a plain scan
 * finds three occurrences.
 */
const place = { ...{ id: 'pier', name: 'Orrinmere' }, projectId: 'varnmoor', manuscriptId: 'low-water' };

const create = vi.fn();
const saveDocument = vi.fn();
/**
 * Plays the part of the page that takes over a saved document. Without it, a later scan would
 * still read the old text.
 */
const keep = (saved: DocumentRecord) => {
  held = held.map((document) => (document.id === saved.id ? saved : document));
};
let page: AbortController;

beforeEach(() => {
  held = sampleDocuments();
  page = new AbortController();
  create.mockReset();
  // Answers like a host that has saved, but leaves `held` alone: a test sees the change only if
  // `linkOccurrences` hands the document over.
  saveDocument.mockReset().mockImplementation(async ({ id, ...change }) => ({
    document: { ...held.find((document) => document.id === id), ...change, updatedAt: 'now' },
  }));
  const none = { list: async () => [] };
  const lorewick = {
    ...{ characters: none, timeline: none, organizations: none, secrets: none },
    locations: { list: async () => [place] },
    links: { listProject: async () => [], create },
    documents: { saveDocument },
  };
  Object.assign(window, { lorewick });
});
/**
 * Does nothing until a test holds some text. `afterEach` then ends the hold even if the test
 * failed.
 */
let endText = () => {};
afterEach(() => endText());

const find = async () => selectStoryReferenceOccurrences(await scanBook(book, page.signal), 'all');
/**
 * Lists the calls and not the successes: a save that was rejected would appear here too.
 */
const savedIds = () => saveDocument.mock.calls.map(([{ id }]) => id);

test('What was linked is found no more, and one link joins a chapter with a record', async () => {
  const [chapter] = held.filter(({ id }) => id === 'low-water-1');
  // Doubles the first chapter, so that it names the place twice and the scan finds four
  // occurrences in all.
  if (chapter) chapter.content += chapter.content;
  const found = await find();
  expect(found.map(({ documentId }) => documentId)).toEqual([
    ...['low-water-1', 'low-water-1', 'low-water-2', 'low-water-3'],
  ]);
  // The first three are two in chapter 1 and one in chapter 2. That makes two links, not three,
  // and leaves chapter 3 to be found.
  await linkOccurrences(found.slice(0, 3), book, page.signal, keep);
  expect(create.mock.calls.map(([{ sourceId, targetId }]) => [sourceId, targetId])).toEqual([
    ['low-water-1', 'pier'],
    ['low-water-2', 'pier'],
  ]);
  expect((await find()).map(({ documentId }) => documentId)).toEqual(['low-water-3']);
});

/**
 * Removes the name from the second chapter and gives it another `updatedAt`. The first chapter
 * stays valid, so a check made chapter by chapter while writing would already have linked it.
 */
const edit = (documents: DocumentRecord[]) =>
  documents.map((document) =>
    document.id === 'low-water-2' ? { ...document, content: '<p>New.</p>', updatedAt: 'later' } : document,
  );

test.each([
  [
    'was changed since the scan',
    () => {
      held = edit(held);
    },
  ],
  [
    'is being saved while the author links',
    () => {
      // Here the edit arrives only when the held text is saved, so the chapters have to be
      // compared after that and not before.
      endText = holdText('another', async () => {
        held = edit(held);
      });
    },
  ],
  [
    'has text that could not be saved',
    () => {
      // The chapter in `held` is still as scanned; the unsaved text alone must be enough for a
      // refusal.
      endText = holdText('low-water-2');
    },
  ],
])('Nothing is linked when a chapter %s', async (_, change) => {
  // The scan comes before the change, so its occurrences describe the old text.
  const found = await find();
  change();
  await expect(linkOccurrences(found, book, page.signal, keep)).rejects.toThrow('staleScan');
  expect(create).not.toHaveBeenCalled();
  expect(saveDocument).not.toHaveBeenCalled();
});

test('A chapter that was saved is handed over although the next one fails', async () => {
  const found = await find();
  // One-time implementations are used up in order: the first save works as usual, the second
  // fails.
  saveDocument.mockImplementationOnce(saveDocument.getMockImplementation() as never);
  saveDocument.mockImplementationOnce(async () => Promise.reject(new Error('The disk is full.')));
  await expect(linkOccurrences(found, book, page.signal, keep)).rejects.toThrow('The disk is full.');
  // Chapter 1 is missing from the new scan, because `keep` received it before the second save
  // failed.
  expect((await find()).map(({ documentId }) => documentId)).toEqual(['low-water-2', 'low-water-3']);
});

test('Leaving the page ends the work at its next step', async () => {
  const found = await find();
  // Aborts right after the first chapter is handed over, so the second one must not be saved.
  const leave = (saved: DocumentRecord) => {
    keep(saved);
    page.abort();
  };
  await expect(linkOccurrences(found, book, page.signal, leave)).rejects.toThrow();
  expect(savedIds()).toEqual(['low-water-1']);
});

test('A chapter that the author has gone to while it was being linked keeps what he writes there', async () => {
  const found = await find();
  // The link is created before the chapter is saved. Aborting in between must still prevent the
  // save, which would overwrite newer text.
  create.mockImplementation(async () => page.abort()); // from now on `documents` misses every later save
  await expect(linkOccurrences(found, book, page.signal, keep)).rejects.toThrow();
  expect(savedIds()).toEqual([]);
});
