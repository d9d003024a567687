import { currentBookTab, type EntityFocus, type SectionId, type SessionState } from '../store';

/** One entry of the back and forward history. */
export interface NavFrame {
  section: SectionId;
  tagOrigin?: { workspacePath: string; id: string };
  /** The story record from which the graph was opened; going back opens the record again. */
  entityOrigin?: EntityOrigin;
  selectedDocumentId: string | null;
  activeBookId: string | null;
  projectTab: string | null;
}

interface EntityOrigin extends EntityFocus {
  workspacePath: string;
  projectId: string;
}

/** The current page and selection, as an entry of the history. */
export function getCurrentNavFrame(state: SessionState): NavFrame {
  const { activeSection: section, workspacePath, selectedTagId } = state;
  return {
    section,
    ...(section === 'tags' && selectedTagId && workspacePath
      ? { tagOrigin: { workspacePath, id: selectedTagId } }
      : {}),
    selectedDocumentId: state.selectedDocumentId,
    activeBookId: state.activeBookId,
    projectTab: section === 'project' ? currentBookTab(state) : null,
  };
}

const identity = (frame: NavFrame) => [
  frame.section,
  frame.tagOrigin?.workspacePath ?? null,
  frame.tagOrigin?.id ?? null,
  frame.entityOrigin?.workspacePath ?? null,
  frame.entityOrigin?.projectId ?? null,
  frame.entityOrigin?.type ?? null,
  frame.entityOrigin?.id ?? null,
  frame.entityOrigin?.characterTab ?? null,
  frame.selectedDocumentId,
  frame.activeBookId,
  frame.projectTab,
];

export function framesEqual(left: NavFrame, right: NavFrame): boolean {
  const other = identity(right);
  return identity(left).every((value, index) => value === other[index]);
}

/** The story record that going back from the graph opens; null if another workspace or project is open by now. */
export const currentEntityOrigin = (
  origin: EntityOrigin | undefined,
  workspacePath: string | null,
  projectId: string | null,
): EntityOrigin | null =>
  origin && origin.workspacePath === workspacePath && origin.projectId === projectId ? origin : null;

export const withoutDeletedDocument = (frames: NavFrame[], documentId: string): NavFrame[] =>
  frames.filter((frame) => frame.selectedDocumentId !== documentId);
