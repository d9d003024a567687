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

interface Answer {
  request: string;
  graph?: WorkspaceGraphSnapshot | null;
  error?: unknown;
}

/**
 * Loads the graph whenever the request changes. An answer is shown for as long as it answers the present request, so
 * that no graph of another workspace or book ever stands on the page.
 */
export function useGraphSnapshot({ workspacePath, bookId, withReferences, tagsEnabled }: GraphRequest) {
  const t = useTranslation();
  const [attempt, setAttempt] = useState(0);
  const reload = useCallback(() => setAttempt((last) => last + 1), []);
  const [answer, setAnswer] = useState<Answer | null>(null);
  const [catalog, setCatalog] = useState({ workspacePath, books: NO_BOOKS });
  const scope = JSON.stringify([workspacePath, bookId, withReferences, tagsEnabled]);
  const request = `${attempt} ${scope}`;

  useEffect(() => {
    let isWanted = true;
    window.lorewick.graph.getWorkspaceSnapshot(workspacePath, bookId || undefined, withReferences).then(
      (graph) => {
        if (!isWanted) return;
        // Thousands of nodes are taken in piece by piece, and hold the page at none.
        startTransition(() => {
          setAnswer({ request, graph });
          setCatalog({ workspacePath, books: graph?.books ?? NO_BOOKS });
        });
      },
      (error: unknown) => {
        if (isWanted) setAnswer({ request, error });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [request, workspacePath, bookId, withReferences]);

  const current = answer?.request === request ? answer : null;
  return {
    /** Changes with everything that the author or the shell chose, and not when the same is loaded again. */
    scope,
    snapshot: current?.graph ?? EMPTY_GRAPH,
    books: catalog.workspacePath === workspacePath ? catalog.books : NO_BOOKS,
    isLoading: current === null,
    error: current && 'error' in current ? hostSentence(current.error, t('misc.graphView.loadFailed')) : null,
    reload,
  };
}
