/*
 * Turns the typed query into the list of results. After a render, the hook passes the current
 * context to the sources, which load what has changed into their store; the new data then causes
 * another render, and the results are computed from it. Documents come from the session in project
 * scope and from the loaded corpus in workspace scope. Their texts are prepared in idle time, and
 * until that is done, documents can be missing from the results and `isComplete` is false.
 */
import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { useSession, useSessionState } from '../useSession';
import { cacheTextsWhenIdle, isTextCached } from './documentText';
import {
  createSearchSources,
  referenceKey,
  type SearchContext,
  type SearchScope,
  type SearchSources,
} from './searchSources';
import {
  buildProjectNameMap,
  includesQuery,
  searchWorkspace,
  type WorkspaceSearchInput,
  type WorkspaceSearchResult,
} from './searchWorkspace';

/**
 * A constant rather than a new `[]`, so that its identity stays the same between renders and
 * doesn't rerun the effect and memos that depend on the list.
 */
const NO_DOCUMENTS: DocumentRecord[] = [];
const NO_STORY = { characters: [], locations: [], timelineEvents: [] };

/** The search results. They are deferred, so that they can't slow typing, and may still be those of an older query. */
export function useWorkspaceSearch(query: string, scope: SearchScope, isOpen: boolean) {
  const t = useTranslation();
  const { ctx } = useSession();
  // The initialiser runs once for each mounted component. The sources must survive rerenders,
  // because they hold the loaded lists and the previous context.
  const [sources] = useState(() => createSearchSources(ctx.bridge));
  const loaded = useStore(sources.store, (all) => all);
  const deferredQuery = useDeferredValue(query);
  // While the search is closed, it ignores the documents: otherwise every autosave would rerender it.
  const session = useSessionState((state) => ({
    workspacePath: state.workspacePath,
    projectId: state.project?.id ?? null,
    bookId: state.activeBookId,
    documents: isOpen ? state.documents : NO_DOCUMENTS,
  }));
  const { documents: projectDocuments, ...ids } = session;
  const context: SearchContext = { ...ids, isOpen, scope, query: deferredQuery };

  // Runs after every render on purpose, without dependencies: `update` compares the context with
  // the last one and loads nothing if no value differs.
  useEffect(() => sources.update(context));
  useEffect(() => {
    window.addEventListener('focus', sources.refreshItems);
    return () => {
      window.removeEventListener('focus', sources.refreshItems);
      sources.stop();
    };
  }, [sources]);

  const documents = scope === 'workspace' ? loaded.corpus.documents : projectDocuments;
  const { withCachedTexts, areAllCached } = useCachedTexts(documents);
  // Made from the deferred query, like the results, so that both belong to the same text.
  const key = referenceKey(context);
  const libraryTitle = t('references.titlePage');
  const { projectId, bookId } = ids;
  const results = useMemo(() => {
    if (!isOpen) return [];
    const input = toSearchInput(loaded, scope, { documents: withCachedTexts, projectId, bookId });
    // References for another query or scope are hidden until the host has answered for this one.
    const entries = loaded.references.key === key ? loaded.references.entries : [];
    const references = entries.map(
      (entry): WorkspaceSearchResult => ({
        id: entry.id,
        kind: 'reference',
        title: entry.displayTitle,
        subtitle: libraryTitle,
        matchHint: null,
        titleMatch: includesQuery(entry.displayTitle, foldText(deferredQuery.trim())),
        updatedAt: entry.updatedAt,
      }),
    );
    return searchWorkspace(deferredQuery, { ...input, references });
  }, [isOpen, loaded, scope, withCachedTexts, projectId, bookId, key, libraryTitle, deferredQuery]);
  const isCurrent = deferredQuery === query;
  // `isComplete` covers the cached texts and the query, not lists that are still being loaded.
  return { results, isCurrent, isComplete: areAllCached && isCurrent };
}

function toSearchInput(
  { story, items, corpus }: SearchSources,
  scope: SearchScope,
  {
    documents,
    projectId,
    bookId,
  }: { documents: DocumentRecord[]; projectId: string | null; bookId: string | null },
): Omit<WorkspaceSearchInput, 'references'> {
  // `itemBookId` stays undefined here, which makes the search include the items of all books.
  // `documents` comes after the spread, so it replaces the corpus's own list with the one whose
  // uncached texts are blanked.
  if (scope === 'workspace')
    return {
      ...corpus,
      documents,
      activeProjectId: projectId,
      projectNames: buildProjectNameMap(corpus.projects),
    };
  // The lists may still be those of the previous project.
  const { characters, locations, timelineEvents } = story.projectId === projectId ? story : NO_STORY;
  return {
    documents,
    characters,
    locations,
    timelineEvents,
    items,
    itemBookId: bookId,
    activeProjectId: projectId,
  };
}

/** The document with an empty text. An ordinary copy would read its content, which may be loaded lazily. */
const withoutText = (document: DocumentRecord): DocumentRecord =>
  Object.create(document, { content: { value: '' } });

/** The documents for the search. Texts that aren't in the cache yet are left out. */
function useCachedTexts(documents: DocumentRecord[]) {
  // The last list whose texts were all cached. It is compared by identity, so a new array counts
  // as incomplete until another idle pass ends, even if a single document has changed.
  const [cachedDocuments, setCachedDocuments] = useState(NO_DOCUMENTS);
  const areAllCached = cachedDocuments === documents || documents.length === 0;
  useEffect(() => {
    // Returns the function that stops the pass as the effect's cleanup, so a newer list or
    // unmounting cancels the old one.
    if (documents.length > 0) return cacheTextsWhenIdle(documents, () => setCachedDocuments(documents));
  }, [documents]);
  // During a pass, documents with a cached text keep it, so after one edit only the edited
  // document is limited to its title and tags.
  const withCachedTexts = useMemo(
    () =>
      areAllCached
        ? documents
        : documents.map((document) => (isTextCached(document) ? document : withoutText(document))),
    [documents, areAllCached],
  );
  return { withCachedTexts, areAllCached };
}
