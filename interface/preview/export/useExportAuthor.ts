import { useEffect, useState } from 'react';
import type { ContributorRecord } from '../../../shared/records';
import { getLinkedExportAuthors, prefillExportAuthor } from './exportChoices';

/** The author's name for the export: as typed, or else that of the book's only author. */
export function useExportAuthor(projectId: string, manuscriptId: string) {
  const [typed, setAuthor] = useState<string | null>(null);
  const [linked, setLinked] = useState<ContributorRecord[] | null>(null);

  useEffect(() => {
    let isShown = true;
    const { authors } = window.lorewick;
    const show = (found: ContributorRecord[]) => isShown && setLinked(found);
    Promise.all([authors.list(projectId), authors.listDocumentAuthors(manuscriptId)]).then(
      ([listed, ids]) => show(getLinkedExportAuthors(listed, ids)),
      () => show([]), // if the authors can't be loaded, the name can still be typed
    );
    return () => {
      isShown = false;
    };
  }, [projectId, manuscriptId]);

  const author = typed ?? prefillExportAuthor(linked ?? []);
  const isMissing = (linked === null && typed === null) || ((linked?.length ?? 0) > 1 && !author.trim());
  return { author, setAuthor, linked: linked ?? [], isMissing };
}
