import { type RefObject, useEffect, useRef, useState } from 'react';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { useDocumentDeletion } from '../../session/navigation/useDocumentDeletion';
import type { ChapterNotesPanelProperties } from './ChapterNotesPanel';
import { listRailNotes, type NotesListScope, resolveRequestedNote } from './railNotes';

/** The notes in the right sidebar, and which of them is open. */
export function useRailNotes(
  panel: ChapterNotesPanelProperties,
  scope: NotesListScope,
  setScope: (scope: NotesListScope) => void,
) {
  const { chapter, documents, connectionScope, openRequest } = panel;
  const t = useTranslation();
  const [activeId, setActiveId] = useState<string | null>(null);
  const [isFormOpen, setIsFormOpen] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);

  const requested = resolveRequestedNote(openRequest?.noteId, panel, documents);
  const notes = listRailNotes(scope, panel, requested, documents);
  // The open note isn't looked up in `notes`: attached to another chapter, it leaves that list but stays open.
  const active = documentIndex(documents)(activeId ?? '');

  const [focusRequest, setFocusRequest] = useState({ id: '', count: 0 });
  const editorArea = useTitleFocus(active?.id === focusRequest.id, focusRequest);
  const openAndFocus = ({ id }: DocumentRecord) => {
    setActiveId(id);
    setIsFormOpen(false);
    setFocusRequest(({ count }) => ({ id, count: count + 1 }));
  };
  // Depends only on `sequence`, so that each click on a link opens its note once.
  useEffect(() => {
    if (!requested) return;
    setScope(!connectionScope && requested.parentId === chapter?.id ? 'chapter' : 'all');
    openAndFocus(requested);
  }, [openRequest?.sequence]);

  /** Runs one task at a time. If it fails, the panel shows an error. */
  async function attempt(task: () => Promise<unknown>) {
    if (isBusy) return;
    setIsBusy(true);
    setHasFailed(false);
    await task().catch(() => setHasFailed(true));
    setIsBusy(false);
  }
  const deleteDocument = useDocumentDeletion(panel);
  return {
    ...{ notes, active, isFormOpen, setIsFormOpen, isBusy, hasFailed, editorArea },
    open: setActiveId,
    create: (parentId: string) =>
      attempt(async () => {
        if (!chapter) return;
        const choice = choose();
        const answer = await window.lorewick.documents.createWorkspaceDocument({
          projectId: chapter.projectId,
          type: 'note',
          parentId,
          title: t('ai.chapterNotes.newTitle'),
        });
        panel.onDocumentsChanged(answer.documents);
        if (!choice.isLast()) return setIsFormOpen(false);
        if (parentId !== chapter.id) setScope('all');
        openAndFocus(answer.document);
      }),
    remove: (id: string) => attempt(() => deleteDocument(id)),
  };
}

/** Focuses the title of a note that was created or opened by a link, once it is rendered. */
function useTitleFocus(isShown: boolean, focusRequest: object): RefObject<HTMLDivElement | null> {
  const t = useTranslation();
  const editorArea = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const title = isShown && editorArea.current?.querySelector('input');
    if (!title) return;
    title.scrollIntoView({ block: 'nearest' });
    title.focus({ preventScroll: true });
    // Selects the default title of a new note, so that typing replaces it.
    if (title.value === t('ai.chapterNotes.newTitle')) title.select();
  }, [isShown, focusRequest]);
  return editorArea;
}
