import { useEffect, useRef, useState } from 'react';
import type { ContributorRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { changeCredits } from '../../session/credits';
import { useToast } from '../../ui/toasts';

const withAuthor = (ids: readonly string[], id: string, isCredited: boolean): string[] => {
  const others = ids.filter((other) => other !== id);
  if (!isCredited) return others;
  return ids.includes(id) ? [...ids] : [...others, id];
};

/** The project's authors, and those credited in one book. The state belongs to that book: remount for another. */
export function useBookAuthors(projectId: string, manuscriptId: string) {
  const [authors, setAuthors] = useState<ContributorRecord[] | null>(null);
  const [credited, setCredited] = useState<string[]>([]);
  const t = useTranslation();
  const { showToast } = useToast();
  // The ids of the chosen authors. A ref, since the next click may come before they are rendered.
  const chosen = useRef<string[]>([]);
  const saving = useRef<Promise<unknown>>(Promise.resolve());
  const choose = (ids: string[]) => {
    chosen.current = ids;
    setCredited(ids);
  };

  useEffect(() => {
    let isShown = true;
    const { authors: bridge } = window.lorewick;
    Promise.all([bridge.list(projectId), bridge.listDocumentAuthors(manuscriptId)])
      .then(([listed, ids]) => {
        if (!isShown) return;
        setAuthors(listed);
        choose(ids);
      })
      .catch(() => {}); // after an error, the panel keeps showing that it loads
    return () => {
      isShown = false;
    };
  }, [projectId, manuscriptId]);

  function credit(id: string, isCredited: boolean) {
    choose(withAuthor(chosen.current, id, isCredited));
    saving.current = saving.current
      .then(() =>
        changeCredits(
          window.lorewick.authors.setDocumentAuthors({ documentId: manuscriptId, authorIds: chosen.current }),
        ),
      )
      .catch(() => {
        choose(withAuthor(chosen.current, id, !isCredited));
        showToast(t('common.couldNotSave'), 'error');
      });
  }
  return { authors, credited, credit };
}
