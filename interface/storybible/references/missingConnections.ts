/** Scans a book for names, and links them. `signal` aborts this when the author leaves the page or the book. */
import { type AIBookScope, resolveAIBookScope } from '../../../shared/books/bookStory';
import type { DocumentRecord } from '../../../shared/records';
import { linkEntityToDocument } from '../../editor/mentions/linkMention';
import { storyList } from '../../session/storyLists';
import { hasUnsavedText, saveTexts } from '../../session/unsavedWork';
import { applyStoryReferenceMarksToHtml } from './chapterHtml';
import { startPacing, yieldToBrowser } from './pacing';
import { ReferencesRefused } from './refusal';
import {
  findMissingStoryReferences,
  type StoryReferenceGroup,
  type StoryReferenceOccurrence,
} from './storyReferences';

export interface OpenBook {
  projectId: string;
  manuscriptId: string;
  /** Returns the page's current documents, also after an `await`. */
  documents(): readonly DocumentRecord[];
}

/** Saves all texts first: the chapter that the author has just left may still be unsaved. */
async function readBook(book: OpenBook, signal: AbortSignal): Promise<AIBookScope> {
  await saveTexts();
  await yieldToBrowser();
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
 * Links each document to the records that it names, and writes the mentions into its text. Throws if a document was
 * changed since the scan or has unsaved text, because saving the mentions would overwrite the newer text.
 */
export async function linkOccurrences(
  occurrences: readonly StoryReferenceOccurrence[],
  book: OpenBook,
  signal: AbortSignal,
  onDocumentSaved: (document: DocumentRecord) => void,
): Promise<void> {
  const { projectId } = book;
  const { documentIds } = await readBook(book, signal);
  if (occurrences.some(({ documentId }) => !documentIds.has(documentId)))
    throw new ReferencesRefused('scopeUnavailable');
  const changes = [...new Set(occurrences.map(({ documentId }) => documentId))].map((id) => ({
    id,
    found: occurrences.filter(({ documentId }) => documentId === id),
  }));
  for (const { id, found } of changes) requireUnchanged(book, id, found);

  try {
    for (const { id, found } of changes) {
      await yieldToBrowser();
      signal.throwIfAborted();
      await linkDocument(book, id, found, signal, onDocumentSaved);
    }
  } finally {
    storyList('link', projectId).outdate();
  }
}

async function linkDocument(
  book: OpenBook,
  id: string,
  found: readonly StoryReferenceOccurrence[],
  signal: AbortSignal,
  onDocumentSaved: (document: DocumentRecord) => void,
): Promise<void> {
  const records = new Map(
    found.map((occurrence) => [`${occurrence.entityType} ${occurrence.entityId}`, occurrence]),
  );
  for (const record of records.values())
    await linkEntityToDocument({ projectId: book.projectId, documentId: id }, record);
  // Once the page is closed, `book.documents()` is outdated: the mentions would overwrite what was written since. They
  // are found again by the next scan.
  signal.throwIfAborted();
  const { title, wordCount, content } = requireUnchanged(book, id, found);
  const marked = applyStoryReferenceMarksToHtml(content, found);
  const saved = await window.lorewick.documents.saveDocument({ id, title, wordCount, content: marked });
  // Reports each saved document at once: otherwise the page could save its older text over the new mentions.
  onDocumentSaved(saved.document);
}

function requireUnchanged(
  book: OpenBook,
  id: string,
  occurrences: readonly StoryReferenceOccurrence[],
): DocumentRecord {
  const document = book.documents().find((one) => one.id === id);
  const isUnchanged = occurrences.every(({ documentUpdatedAt }) => documentUpdatedAt === document?.updatedAt);
  if (!document || !isUnchanged || hasUnsavedText(id)) throw new ReferencesRefused('staleScan');
  return document;
}
