import { startTransition, useCallback, useEffect, useState } from 'react';
import type { GraphSnapshot, ReferenceBookRecord, WorkspaceGraphSnapshot } from '../../shared/records';
import { hostSentence, useTranslation } from '../i18n';

const EMPTY_GRAPH: GraphSnapshot = { nodes: [], edges: [] };
const NO_BOOKS: ReferenceBookRecord[] = [];

interface GraphRequest {
  workspacePath: string;
  /** "" for the whole workspace. */
  bookId: string;
  withReferences: boolean;
  tagsEnabled: boolean;
}

interface SnapshotResponse {
  request: string;
  graph?: WorkspaceGraphSnapshot | null;
  error?: unknown;
}

/**
 * Loads the graph whenever the request changes. Stale responses are ignored: the graph of another workspace or book
 * would otherwise appear.
 */
export function useGraphSnapshot({ workspacePath, bookId, withReferences, tagsEnabled }: GraphRequest) {
  const t = useTranslation();
  const [attempt, setAttempt] = useState(0);
  const reload = useCallback(() => setAttempt((last) => last + 1), []);
  const [response, setResponse] = useState<SnapshotResponse | null>(null);
  const [catalog, setCatalog] = useState({ workspacePath, books: NO_BOOKS });
  const scope = JSON.stringify([workspacePath, bookId, withReferences, tagsEnabled]);
  const request = `${attempt} ${scope}`;

  useEffect(() => {
    let isWanted = true;
    window.lorewick.graph.getWorkspaceSnapshot(workspacePath, bookId || undefined, withReferences).then(
      (graph) => {
        if (!isWanted) return;
        // Rendering thousands of nodes would otherwise block the page.
        startTransition(() => {
          setResponse({ request, graph });
          setCatalog({ workspacePath, books: graph?.books ?? NO_BOOKS });
        });
      },
      (error: unknown) => {
        if (isWanted) setResponse({ request, error });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [request, workspacePath, bookId, withReferences]);

  const current = response?.request === request ? response : null;
  return {
    /** Identifies the graph by workspace, book and options. Stays the same when that graph is reloaded. */
    scope,
    snapshot: current?.graph ?? EMPTY_GRAPH,
    books: catalog.workspacePath === workspacePath ? catalog.books : NO_BOOKS,
    isLoading: current === null,
    error: current && 'error' in current ? hostSentence(current.error, t('misc.graphView.loadFailed')) : null,
    reload,
  };
}
