/**
 * Loads the records for the search that aren't in the session's state. They are loaded again whenever the search opens,
 * so that it finds new ones; until then, the previous lists are used.
 */
import type { Lorewick } from '../../../shared/bridge';
import type {
  CharacterRecord,
  ItemRecord,
  LocationRecord,
  ReferenceListEntry,
  ReferenceScope,
  TimelineEventRecord,
  WorkspaceSearchCorpus,
} from '../../../shared/records';
import { createStore } from '../../session/observable';

/**
 * With 'project', references are limited to the active book. With 'workspace', the host is asked
 * for references of the whole workspace, and the corpus of all projects is loaded as well.
 */
export type SearchScope = 'project' | 'workspace';

/**
 * The values that decide which lists are needed. `update` compares them one by one with `!==`, so
 * they must stay primitive: an array or object here would count as changed whenever it is rebuilt.
 */
export interface SearchContext {
  isOpen: boolean;
  scope: SearchScope;
  workspacePath: string | null;
  projectId: string | null;
  bookId: string | null;
  query: string;
}

/**
 * The lists are replaced independently of each other as answers arrive. `story` carries its
 * project's id, so that a reader can tell when the lists still belong to another project.
 */
export interface SearchSources {
  story: {
    projectId: string | null;
    characters: CharacterRecord[];
    locations: LocationRecord[];
    timelineEvents: TimelineEventRecord[];
  };
  items: ItemRecord[];
  corpus: WorkspaceSearchCorpus;
  /** The references that the host has found. `key` says for which query and scope (see `referenceKey`). */
  references: { key: string; entries: ReferenceListEntry[] };
}

/**
 * The wait before the host is asked. Each change of the query restarts it: three letters typed 100
 * ms apart lead to one request, 180 ms after the third.
 */
const REFERENCE_DELAY_MS = 180;
const REFERENCE_LIMIT = 12;

const buildReferenceSearchScope = (
  workspacePath: string | null,
  scope: SearchScope,
  projectId: string | null,
  manuscriptId: string | null,
): ReferenceScope | null => {
  // Null means that the host can't be asked: there is no workspace, or the search is limited to a
  // book and none is active.
  if (!workspacePath) return null;
  if (scope === 'workspace') return { workspacePath, kind: 'workspace' };
  return projectId && manuscriptId ? { workspacePath, kind: 'book', projectId, manuscriptId } : null;
};

/**
 * A JSON array keeps the values apart and null distinct from text, so keys are equal only if all
 * five values are. `isOpen` is left out because it doesn't change what is found.
 */
export const referenceKey = ({ workspacePath, scope, projectId, bookId, query }: SearchContext): string =>
  JSON.stringify([workspacePath, scope, projectId, bookId, query]);

/** Ignores the response to a request if a newer one has been made, or `drop` was called. */
function createLatestRequest() {
  let newest = 0;
  return {
    drop() {
      newest += 1;
    },
    // Success and failure pass the same check, so a late failure can't clear a newer list either.
    // If A is request 1 and B is request 2, A's answer compares 1 with 2 and is ignored. Without
    // `fail`, a rejection is swallowed and the previous data stays.
    ask<Answer>(answer: Promise<Answer>, take: (answer: Answer) => void, fail = () => {}) {
      newest += 1;
      const request = newest;
      const ifNewest =
        <Given>(react: (given: Given) => void) =>
        (given: Given) => {
          if (request === newest) react(given);
        };
      answer.then(ifNewest(take), ifNewest(fail));
    },
  };
}

type SearchBridge = Pick<
  Lorewick,
  'characters' | 'locations' | 'timeline' | 'items' | 'search' | 'references'
>;

export function createSearchSources(bridge: SearchBridge) {
  const store = createStore<SearchSources>({
    story: { projectId: null, characters: [], locations: [], timelineEvents: [] },
    items: [],
    corpus: { projects: [], documents: [], characters: [], locations: [], timelineEvents: [], items: [] },
    references: { key: '', entries: [] },
  });
  // One counter for each list: with a shared one, asking for items would discard a story that is
  // still loading.
  const story = createLatestRequest();
  const items = createLatestRequest();
  const corpus = createLatestRequest();
  const references = createLatestRequest();
  // The context of the last `update`. While it is null, before the first call, all fields count as
  // changed.
  let current: SearchContext | null = null;
  let referenceTimer: ReturnType<typeof setTimeout> | undefined;

  function askStory({ projectId }: SearchContext) {
    if (!projectId) return;
    const lists = [
      bridge.characters.list(projectId),
      bridge.locations.list(projectId),
      bridge.timeline.list(projectId),
    ] as const;
    // The three lists are stored together, under the project that was asked for. If one request
    // fails, none of them is replaced.
    story.ask(Promise.all(lists), ([characters, locations, timelineEvents]) =>
      store.setState({
        story: {
          projectId,
          characters: characters ?? [],
          locations: locations ?? [],
          timelineEvents: timelineEvents ?? [],
        },
      }),
    );
  }

  function askItems({ projectId, bookId }: SearchContext) {
    // Comes before the early return, so that an answer for the previous book is discarded even if
    // no new request follows.
    items.drop();
    if (!projectId || !bookId) return;
    items.ask(
      bridge.items.list({ projectId, manuscriptId: bookId }),
      (list) => store.setState({ items: list ?? [] }),
      () => store.setState({ items: [] }),
    );
  }

  function askCorpus() {
    corpus.ask(bridge.search.getWorkspaceCorpus(), (answer) => answer && store.setState({ corpus: answer }));
  }

  function askReferences(asking: SearchContext) {
    const { workspacePath, scope, projectId, bookId, query } = asking;
    const referenceScope = buildReferenceSearchScope(workspacePath, scope, projectId, bookId);
    if (!referenceScope || !query.trim()) return;
    // The key comes from the context that was asked about, not from `current`. A failure stores an
    // empty list under that key.
    const take = (entries: ReferenceListEntry[]) =>
      store.setState({ references: { key: referenceKey(asking), entries } });
    referenceTimer = setTimeout(() => {
      references.ask(
        bridge.references.list({ ...referenceScope, query, limit: REFERENCE_LIMIT }),
        ({ entries }) => take(entries),
        () => take([]),
      );
    }, REFERENCE_DELAY_MS);
  }

  return {
    store,
    /** Reloads the lists that depend on a changed value. While the search is closed, it loads nothing. */
    update(next: SearchContext): void {
      const before = current;
      const hasChanged = (...fields: (keyof SearchContext)[]) =>
        fields.some((field) => before?.[field] !== next[field]);
      current = next;
      if (hasChanged('isOpen', 'workspacePath', 'scope', 'projectId', 'bookId', 'query')) {
        // Cancels both the waiting timer and a request that is under way. Closing the search ends
        // up here too, and then nothing new is asked.
        clearTimeout(referenceTimer);
        references.drop();
        if (next.isOpen) askReferences(next);
      }
      if (!next.isOpen) return;
      if (hasChanged('isOpen', 'projectId')) askStory(next);
      // Empties the list at once, because the old items belong to another project or book.
      // Reopening the search with the same book keeps them until the new list arrives.
      if (hasChanged('projectId', 'bookId')) store.setState({ items: [] });
      if (hasChanged('isOpen', 'projectId', 'bookId')) askItems(next);
      if (next.scope === 'workspace' && hasChanged('isOpen', 'scope')) askCorpus();
    },
    /** Reloads the story's items. Called when the window gets the focus, because they may have changed meanwhile. */
    refreshItems(): void {
      if (current?.isOpen) askItems(current);
    },
    // Clears the timer so that no request starts later, and drops the pending ones so that late
    // answers don't write to the store.
    stop(): void {
      clearTimeout(referenceTimer);
      for (const request of [story, items, corpus, references]) request.drop();
    },
  };
}
