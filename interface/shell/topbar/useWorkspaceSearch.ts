import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { useSession, useSessionState } from '../useSession';
import { isTextRead, readTextsWhenIdle } from './documentText';
import {
  createSearchSources,
  referenceKey,
  type SearchPlace,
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

const NO_DOCUMENTS: DocumentRecord[] = [];
const NO_STORY = { characters: [], locations: [], timelineEvents: [] };

/** What the search finds now. Typing never waits for it: the results may be some letters behind. */
export function useWorkspaceSearch(query: string, scope: SearchScope, isOpen: boolean) {
  const t = useTranslation();
  const { ctx } = useSession();
  const [sources] = useState(() => createSearchSources(ctx.bridge));
  const found = useStore(sources.store, (all) => all);
  const deferredQuery = useDeferredValue(query);
  // Closed, it does not follow the documents: every autosave brings a new list.
  const session = useSessionState((state) => ({
    workspacePath: state.workspacePath,
    projectId: state.project?.id ?? null,
    bookId: state.activeBookId,
    documents: isOpen ? state.documents : NO_DOCUMENTS,
  }));
  const { documents: projectDocuments, ...where } = session;
  const place: SearchPlace = { ...where, isOpen, scope, query: deferredQuery };

  useEffect(() => sources.follow(place));
  useEffect(() => {
    window.addEventListener('focus', sources.refreshItems);
    return () => {
      window.removeEventListener('focus', sources.refreshItems);
      sources.stop();
    };
  }, [sources]);

  const documents = scope === 'workspace' ? found.corpus.documents : projectDocuments;
  const { readable, isRead } = useReadableDocuments(documents);
  const key = referenceKey(place);
  const libraryTitle = t('references.titlePage');
  const { projectId, bookId } = where;
  const results = useMemo(() => {
    if (!isOpen) return [];
    const input = readInput(found, scope, { documents: readable, projectId, bookId });
    const entries = found.references.key === key ? found.references.entries : [];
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
  }, [isOpen, found, scope, readable, projectId, bookId, key, libraryTitle, deferredQuery]);
  const isCurrent = deferredQuery === query;
  return { results, isCurrent, isComplete: isRead && isCurrent };
}

function readInput(
  { story, items, corpus }: SearchSources,
  scope: SearchScope,
  {
    documents,
    projectId,
    bookId,
  }: { documents: DocumentRecord[]; projectId: string | null; bookId: string | null },
): Omit<WorkspaceSearchInput, 'references'> {
  if (scope === 'workspace')
    return {
      ...corpus,
      documents,
      activeProjectId: projectId,
      projectNames: buildProjectNameMap(corpus.projects),
    };
  // The lists of the project before must not serve for this one.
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

/** The same document to whoever reads it; a copy would ask it for its content. */
const withoutText = (document: DocumentRecord): DocumentRecord =>
  Object.create(document, { content: { value: '' } });

/** As long as the texts of a large library are being read, its documents are found by their titles. */
function useReadableDocuments(documents: DocumentRecord[]) {
  const [readDocuments, setReadDocuments] = useState(NO_DOCUMENTS);
  const isRead = readDocuments === documents || documents.length === 0;
  useEffect(() => {
    if (documents.length > 0) return readTextsWhenIdle(documents, () => setReadDocuments(documents));
  }, [documents]);
  const readable = useMemo(
    () =>
      isRead
        ? documents
        : documents.map((document) => (isTextRead(document) ? document : withoutText(document))),
    [documents, isRead],
  );
  return { readable, isRead };
}
