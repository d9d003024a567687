import { isNewsletterArticle, isNewsletterManuscript } from '../../../shared/books/classification';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import type { SessionContext } from '../context';
import { canOpenSection } from '../sections';
import { currentBookTab, findDocument, type SectionId, type SessionState, selectedDocument } from '../store';
import { hasUnsavedText, mayLeave, saveTexts } from '../unsavedWork';
import { flushBeforeBookNavigation } from '../writingDestination';
import { framesEqual, getCurrentNavFrame } from './frames';
import { pushNavFrame, stepThroughHistory } from './history';
import { choose } from './lastChoice';

const STORY_SECTIONS: SectionId[] = ['characters', 'worldbuilding', 'timeline', 'research', 'notes'];

export function navigateThroughHistory(ctx: SessionContext, direction: 'back' | 'forward'): void {
  if (mayLeave(() => navigateThroughHistory(ctx, direction))) stepThroughHistory(ctx.store, direction);
}

/** Returns whether the section is open now. */
export function changeSection(ctx: SessionContext, section: SectionId): boolean {
  const { store } = ctx;
  const isOther = section !== store.getState().activeSection;
  if (isOther && !mayLeave(() => changeSection(ctx, section))) return false;
  if (!canOpenSection(section, store.getState())) return false;
  if (section === 'tags') store.setState({ selectedTagId: null });

  const state = store.getState();
  const next = {
    section,
    selectedDocumentId: section === 'manuscripts' || section === 'home' ? null : state.selectedDocumentId,
    activeBookId: section === 'manuscripts' ? null : state.activeBookId,
    projectTab: section === 'project' ? currentBookTab(state) : null,
  };
  if (!framesEqual(getCurrentNavFrame(state), next)) pushNavFrame(store);
  const firstBook = STORY_SECTIONS.includes(section)
    ? state.documents.find(({ type }) => type === 'manuscript')
    : undefined;
  store.setState({
    activeSection: section,
    selectedDocumentId: next.selectedDocumentId,
    activeBookId: next.activeBookId ?? firstBook?.id ?? null,
  });
  return true;
}

/** A click on a section in the navigation. If it is open already, its page returns to its list. */
export function pressSection(ctx: SessionContext, section: SectionId): void {
  const { store } = ctx;
  const isOpen = section === store.getState().activeSection;
  if (isOpen && !mayLeave(() => pressSection(ctx, section))) return;
  if (!changeSection(ctx, section) || !isOpen) return;
  choose();
  store.setState(({ sectionVisits }) => ({
    sectionVisits: sectionVisits + 1,
    entityFocus: null,
    navigationNotice: null,
  }));
}

/** Opens a document. `createdDocument`: the record of a new one that isn't in `documents` yet. */
export function selectDocument(
  ctx: SessionContext,
  documentId: string,
  createdDocument?: DocumentRecord,
): void {
  const { store } = ctx;
  const state = store.getState();
  const document = createdDocument?.id === documentId ? createdDocument : findDocument(state, documentId);
  const place = document && placeOf(document, state);
  if (!place) return;
  const { activeSection = state.activeSection } = place;
  const isShown = documentId === state.selectedDocumentId && activeSection === state.activeSection;
  if (!isShown && !mayLeave(() => selectDocument(ctx, documentId, createdDocument))) return;
  if (place.activeSection && place.activeSection !== state.activeSection) pushNavFrame(store);
  store.setState({ selectedDocumentId: documentId, ...place });
}

/** The section and book to open with a document; what is missing doesn't change. Null if the section is disabled. */
function placeOf(
  document: DocumentRecord,
  state: SessionState,
): Partial<Pick<SessionState, 'activeSection' | 'activeBookId'>> | null {
  const { parentId } = document;
  const bookId = resolveManuscriptId(document, state.documents);
  const editor = { activeSection: 'editor' as const };
  switch (document.type) {
    case 'manuscript':
      // A newsletter has no page of its own: the page "Newsletter issues" shows the issues of the selected one.
      if (isNewsletterManuscript(document))
        return canOpenSection('newsletter-issues', state) ? { activeSection: 'newsletter-issues' } : null;
      return { activeSection: 'project', activeBookId: document.id };
    case 'chapter':
    case 'scene':
      return { ...editor, activeBookId: bookId ?? parentId };
    case 'part':
      return { ...editor, activeBookId: parentId };
    case 'section':
      return parentId ? { ...editor, activeBookId: parentId } : editor;
    case 'note':
      return { ...editor, activeBookId: bookId };
    case 'research':
    case 'article':
      return { ...editor, activeBookId: isNewsletterArticle(document, state.documents) ? null : parentId };
    default:
      return canOpenSection('library', state) ? { activeSection: 'library' } : {};
  }
}

/** Opens a book's page. */
function selectBook(ctx: SessionContext, bookId: string): void {
  const { store } = ctx;
  if (!mayLeave(() => selectBook(ctx, bookId))) return;
  const state = store.getState();
  const book = findDocument(state, bookId);
  if (book?.type !== 'manuscript' || isNewsletterManuscript(book)) return;
  if (state.activeSection !== 'project' || state.activeBookId !== bookId) pushNavFrame(store);
  store.setState({ activeBookId: bookId, selectedDocumentId: null, activeSection: 'project' });
}

/** Switches the book on the current page. */
export function changeActiveBook(ctx: SessionContext, bookId: string): void {
  if (mayLeave(() => changeActiveBook(ctx, bookId))) ctx.store.setState({ activeBookId: bookId });
}

export function openChapter(ctx: SessionContext, chapterId: string): void {
  const { store } = ctx;
  if (!mayLeave(() => openChapter(ctx, chapterId))) return;
  const state = store.getState();
  const chapter = findDocument(state, chapterId);
  if (state.activeSection !== 'editor') pushNavFrame(store);
  store.setState({
    selectedDocumentId: chapterId,
    activeSection: 'editor',
    ...(chapter ? { activeBookId: resolveManuscriptId(chapter, state.documents) ?? chapter.parentId } : {}),
  });
}

/** Opens the book's page from a chapter, unless its text couldn't be saved or the author has moved on meanwhile. */
export async function goBackToBook(ctx: SessionContext, bookId: string): Promise<void> {
  const { store } = ctx;
  if (!mayLeave(() => void goBackToBook(ctx, bookId))) return;
  const state = store.getState();
  const choice = choose();
  const isBookOpen = await flushBeforeBookNavigation({
    bookId,
    document: selectedDocument(state),
    documents: state.documents,
    flush: saveTexts,
    hasPendingSave: () => hasUnsavedText(state.selectedDocumentId ?? undefined) || !choice.isLast(),
    navigate: (id) => selectBook(ctx, id),
  }).catch(() => false);
  if (!isBookOpen && choice.isLast()) ctx.showToast(ctx.t('editor.panel.toasts.saveFailed'), 'error');
}

export function openTag({ store }: SessionContext, tagId: string): void {
  if (!canOpenSection('tags', store.getState())) return;
  pushNavFrame(store);
  store.setState({ selectedTagId: tagId, activeSection: 'tags' });
}

/** Handles the window event that asks to open a tag. */
export function openTagFromEvent(ctx: SessionContext, tag: { workspacePath?: unknown; id?: unknown }): void {
  const { workspacePath, id } = tag;
  if (workspacePath !== ctx.store.getState().workspacePath || typeof id !== 'string') return;
  if (!mayLeave(() => openTagFromEvent(ctx, tag))) return;
  if (changeSection(ctx, 'tags')) ctx.store.setState({ selectedTagId: id });
}
