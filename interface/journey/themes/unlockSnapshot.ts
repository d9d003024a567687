/*
 * Gathers the figures that decide which themes are unlocked. The profile and the story bible
 * counts come first, then the events and links of all projects at once, and a synchronous step
 * turns them into one flat snapshot. A single failed request rejects the whole load, so no partial
 * snapshot results.
 */
import { isArticleCompleted } from '../../../shared/books/articleStatus';
import { getBookLinkedEntityIds, getManuscriptDocumentIds } from '../../../shared/books/bookStory';
import type { DocumentRecord, LinkRecord, ProjectRecord, TimelineEventRecord } from '../../../shared/records';
import { getAuthorRank } from '../levels';
import { getGlobalWritingWordTotal } from '../lifetimeWords';
import { readAuthorJourneyProfile } from '../profile';
import { loadWorkspaceStoryBibleCounts } from '../storyBibleCounts';
import type { ThemeUnlockSnapshot } from './unlocks';

/** Events of this book or of no book, and events of other books that this book's documents are linked to. */
function filterTimelineEventsForBook(
  events: readonly TimelineEventRecord[],
  book: DocumentRecord,
  documents: readonly DocumentRecord[],
  links: readonly LinkRecord[],
): TimelineEventRecord[] {
  // The book's own documents; only links that involve them can bring in an event of another book.
  const inBook = new Set(getManuscriptDocumentIds(book.id, documents));
  // Undefined when no event is linked, hence the optional call in the filter.
  const linked = getBookLinkedEntityIds(book.projectId, inBook, links).get('timeline_event');
  return events.filter(
    ({ id, manuscriptId }) => manuscriptId === null || manuscriptId === book.id || linked?.has(id),
  );
}

function buildThemeUnlockSnapshot(input: {
  documents: readonly DocumentRecord[];
  characterCount: number;
  locationCount: number;
  events: readonly TimelineEventRecord[];
  links: readonly LinkRecord[];
  authorLevel?: number;
}): ThemeUnlockSnapshot {
  // Without a level the author counts as level 1.
  const { documents, characterCount, locationCount, events, links, authorLevel = 1 } = input;
  const books = documents.filter((document) => document.type === 'manuscript');
  // Events without a book count for every book. With 3 of those, 2 of book A, and 1 of book B that
  // A links to, A has 6 and B has 4, so the maximum is 6. The 0 in `Math.max` covers a workspace
  // without books, which would otherwise give minus infinity.
  const eventsByBook = books.map(
    (book) => filterTimelineEventsForBook(events, book, documents, links).length,
  );
  return {
    manuscriptCount: books.length,
    characterCount,
    locationCount,
    eventCount: events.length,
    chaptersCompleted: documents.filter(
      (document) => document.type === 'chapter' && isArticleCompleted(document.status),
    ).length,
    lifetimeWords: getGlobalWritingWordTotal(),
    maxBookLinkedEvents: Math.max(0, ...eventsByBook),
    authorLevel,
  };
}

/** Counts the books and chapters in `documents`, and the characters, locations and events of all projects. */
export async function loadThemeUnlockSnapshot(
  projects: readonly ProjectRecord[],
  documents: readonly DocumentRecord[],
  databasePath: string | null = null,
): Promise<ThemeUnlockSnapshot> {
  const { totalXp, prestigeLevel } = readAuthorJourneyProfile(databasePath);
  // Joins a count of the same projects that is already running instead of requesting the lists
  // again.
  const { characterCount, locationCount } = await loadWorkspaceStoryBibleCounts(projects);
  const { timeline, links } = window.lorewick;
  // Each entry pairs a project's events with its links; the two `flatMap` calls below take them
  // apart again.
  const byProject = await Promise.all(
    projects.map(({ id }) => Promise.all([timeline.list(id), links.listProject(id)])),
  );
  return buildThemeUnlockSnapshot({
    documents,
    characterCount,
    locationCount,
    events: byProject.flatMap(([events]) => events ?? []),
    links: byProject.flatMap(([, projectLinks]) => projectLinks ?? []),
    authorLevel: getAuthorRank(totalXp, prestigeLevel).level,
  });
}
