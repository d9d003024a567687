/** Scans a book, and links what was found. The page may be left or show another book meanwhile: the signal says so. */
import { type AIBookScope, resolveAIBookScope } from '../../../shared/books/bookStory';
import type { DocumentRecord } from '../../../shared/records';
import { linkEntityToDocument } from '../../editor/mentions/linkMention';
import { storyList } from '../../session/storyLists';
import { hasUnsavedText, saveTexts } from '../../session/unsavedWork';
import { applyStoryReferenceMarksToHtml } from './chapterHtml';
import { giveTurn, startPacing } from './pacing';
import { ReferencesRefused } from './refusal';
import {
  findMissingStoryReferences,
  type StoryReferenceGroup,
  type StoryReferenceOccurrence,
} from './storyReferences';

export interface OpenBook {
  projectId: string;
  manuscriptId: string;
  /** As the page holds them at this moment. */
  documents(): readonly DocumentRecord[];
}

/** The book with all that was typed a moment ago: a chapter is still being saved when one has just left it. */
async function readBook(book: OpenBook, signal: AbortSignal): Promise<AIBookScope> {
  await saveTexts();
  await giveTurn();
  signal.throwIfAborted();
  const scope = resolveAIBookScope({ ...book, documents: book.documents() });
  if (!scope) throw new ReferencesRefused('scopeUnavailable');
  return scope;
}

export async function scanBook(book: OpenBook, signal: AbortSignal): Promise<StoryReferenceGroup[]> {
  const bookScope = await readBook(book, signal);
  const { projectId } = book;
  const { lorewick } = window;
  const [characters, locations, events, organizations, secrets, links] = await Promise.all([
    lorewick.characters.list(projectId),
    lorewick.locations.list(projectId),
    lorewick.timeline.list(projectId),
    lorewick.organizations.list(projectId),
    lorewick.secrets.list(projectId),
    lorewick.links.listProject(projectId),
  ]);
  signal.throwIfAborted();
  return findMissingStoryReferences(
    { bookScope, characters, locations, events, organizations, secrets, links },
    startPacing(signal),
  );
}

/**
 * Links one document after the other with the records that it names, and writes the mentions into it. A document that
 * was changed since the scan, or has text that could not be saved, is refused: the marks would take its older text back.
 */
export async function linkPlaces(
  places: readonly StoryReferenceOccurrence[],
  book: OpenBook,
  signal: AbortSignal,
  onDocumentSaved: (document: DocumentRecord) => void,
): Promise<void> {
  const { projectId } = book;
  const { documentIds } = await readBook(book, signal);
  if (places.some(({ documentId }) => !documentIds.has(documentId)))
    throw new ReferencesRefused('scopeUnavailable');
  const changes = [...new Set(places.map(({ documentId }) => documentId))].map((id) => ({
    id,
    found: places.filter(({ documentId }) => documentId === id),
  }));
  for (const { id, found } of changes) requireUnchanged(book, id, found);

  try {
    for (const { id, found } of changes) {
      await giveTurn();
      signal.throwIfAborted();
      await linkDocument(book, id, found, onDocumentSaved);
    }
  } finally {
    storyList('link', projectId).outdate();
  }
}

/** Not to be left half-way: the document would have links without marks. */
async function linkDocument(
  book: OpenBook,
  id: string,
  found: readonly StoryReferenceOccurrence[],
  onDocumentSaved: (document: DocumentRecord) => void,
): Promise<void> {
  const records = new Map(found.map((place) => [`${place.entityType} ${place.entityId}`, place]));
  for (const record of records.values())
    await linkEntityToDocument({ projectId: book.projectId, documentId: id }, record);
  const { title, wordCount, content } = requireUnchanged(book, id, found);
  const marked = applyStoryReferenceMarksToHtml(content, found);
  const saved = await window.lorewick.documents.saveDocument({ id, title, wordCount, content: marked });
  // At once, whatever becomes of the others: the page would write its older text over the marks.
  onDocumentSaved(saved.document);
}

function requireUnchanged(
  book: OpenBook,
  id: string,
  places: readonly StoryReferenceOccurrence[],
): DocumentRecord {
  const document = book.documents().find((held) => held.id === id);
  const isUnchanged = places.every(({ documentUpdatedAt }) => documentUpdatedAt === document?.updatedAt);
  if (!document || !isUnchanged || hasUnsavedText(id)) throw new ReferencesRefused('staleScan');
  return document;
}
