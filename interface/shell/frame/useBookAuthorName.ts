import { useEffect } from 'react';
import { formatAuthorDisplayName } from '../../../shared/books/titlePages';
import type { Lorewick } from '../../../shared/bridge';
import { useCreditChanges } from '../../session/credits';
import { useSession, useSessionState } from '../useSession';
import { previewBookId } from './visibility';

/** Loads the author names that the title page and the preview show. */
export function useBookAuthorName(): void {
  const { ctx, frame } = useSession();
  const projectId = useSessionState((state) => state.project?.id ?? null);
  const bookId = useSessionState(previewBookId);
  const creditChanges = useCreditChanges();

  useEffect(() => {
    let isCurrent = true;
    const names = projectId && bookId ? readAuthors(ctx.bridge, projectId, bookId) : Promise.resolve([]);
    names
      .catch(() => [])
      .then((known) => {
        if (isCurrent) frame.setState({ manuscriptAuthorName: formatAuthorDisplayName(known) });
      }, console.error);
    return () => {
      isCurrent = false;
    };
  }, [ctx, frame, projectId, bookId, creditChanges]);
}

async function readAuthors({ authors }: Lorewick, projectId: string, bookId: string): Promise<string[]> {
  const [contributors, linked] = await Promise.all([
    authors.list(projectId),
    authors.listDocumentAuthors(bookId),
  ]);
  return contributors
    .filter(({ id, role }) => linked.includes(id) && (role === 'author' || role === 'co_author'))
    .map(({ name }) => name);
}
