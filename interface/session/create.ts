import { flattenBookChapters } from '../../shared/books/bookStructure';
import { isNewsletterManuscript } from '../../shared/books/classification';
import type { DocumentRecord, DocumentResult, FirstBookInput, Terminology } from '../../shared/records';
import { hostSentence } from '../i18n';
import type { SessionContext } from './context';
import { pushNavFrame } from './navigation/history';
import { type Choice, choose, takeDocuments } from './navigation/lastChoice';
import { findDocument, type SessionState } from './store';
import { mayLeave } from './unsavedWork';

const NEWSLETTER = 'newsletter';

/**
 * Creates a document only once on a double click: a second call with the same `name` joins the request under way, and
 * its `choice` decides whether the new document opens.
 */
function once(ctx: SessionContext, name: string, work: (choice: Choice) => Promise<void>): Promise<void> {
  const { creationsInFlight } = ctx.work;
  const choice = choose();
  const running = creationsInFlight.get(name);
  if (running) {
    running.choice = choice;
    return running.ended;
  }
  const creation = { choice, ended: Promise.resolve() };
  creationsInFlight.set(name, creation);
  creation.ended = work({ isHere: choice.isHere, isLast: () => creation.choice.isLast() }).finally(() =>
    creationsInFlight.delete(name),
  );
  return creation.ended;
}

/** The open project. Without one nothing can be created, and a toast says so. */
function openProject({ store, showToast, t }: SessionContext) {
  const { project } = store.getState();
  if (!project) showToast(t('settings.openProjectFirst'), 'error');
  return project;
}

/**
 * Creates a book and opens its first chapter, or creates a newsletter and shows a toast. Rejects on failure, so that
 * the dialog stays open with its input.
 */
export function createManuscript(ctx: SessionContext, options: Partial<FirstBookInput> = {}): Promise<void> {
  if (!mayLeave(() => void createManuscript(ctx, options).catch(console.error))) return Promise.resolve();
  const project = openProject(ctx);
  if (!project) return Promise.resolve();
  return once(ctx, `manuscript ${project.id}`, async (choice) => {
    const created = await requestManuscript(ctx, project.id, options);
    if (!choice.isHere()) return;
    takeDocuments(ctx, choice, created.documents);
    if (options.manuscriptKind === NEWSLETTER) announceNewsletter(ctx, created.document);
    else await addFirstChapter(ctx, choice, created.document);
  });
}

function requestManuscript(ctx: SessionContext, projectId: string, options: Partial<FirstBookInput>) {
  const { documents } = ctx.store.getState();
  const count = documents.filter(({ type }) => type === 'manuscript').length;
  return ctx.bridge.documents
    .createManuscript({
      projectId,
      title: options.title || `${ctx.terms().manuscript} ${count + 1}`,
      subtitle: options.subtitle,
      manuscriptKind: options.manuscriptKind,
      coverImagePath: options.coverImagePath ?? null,
    })
    .then(answered);
}

/** Throws if the host returned nothing: that is a failure too. */
function answered(answer: DocumentResult | null | undefined): DocumentResult {
  if (!answer) throw new Error('The host gave no answer.');
  return answer;
}

function announceNewsletter({ showToast, t }: SessionContext, document: DocumentRecord): void {
  if (isNewsletterManuscript(document)) showToast(t('misc.newsletters.publicationCreated'), 'success');
  else showToast(t('misc.newsletters.createPublicationFailed'), 'error');
}

async function addFirstChapter(ctx: SessionContext, choice: Choice, book: DocumentRecord): Promise<void> {
  const chapter = await ctx.bridge.documents
    .createChapter({
      projectId: book.projectId,
      manuscriptId: book.id,
      parentId: book.id,
      title: `${ctx.terms().chapter} 1`,
    })
    .catch((error) => {
      sayFailed(ctx, choice, error);
      return null; // the book exists: its page opens instead of the chapter
    });
  takeDocuments(ctx, choice, chapter?.documents);
  openCreated(ctx, choice, {
    activeBookId: book.id,
    selectedDocumentId: chapter?.document.id ?? null,
    activeSection: chapter ? 'editor' : 'project',
  });
}

/**
 * "Chapter 4", if the book (outside of parts) and the new chapter's part have three chapters together. If any chapter
 * of the book has that title, the next free number.
 */
export function getNextChapterTitle(
  documents: readonly DocumentRecord[],
  terms: Terminology,
  bookId: string,
  partId?: string | null,
): string {
  const beside = documents.filter(
    ({ type, parentId }) => type === 'chapter' && parentId && [bookId, partId].includes(parentId),
  );
  const taken = new Set(flattenBookChapters(bookId, documents).map(({ title }) => title));
  let number = beside.length + 1;
  while (taken.has(`${terms.chapter} ${number}`)) number += 1;
  return `${terms.chapter} ${number}`;
}

export function createChapter(ctx: SessionContext, bookId: string, parentId?: string | null): Promise<void> {
  if (!mayLeave(() => void createChapter(ctx, bookId, parentId))) return Promise.resolve();
  const { project, documents } = ctx.store.getState();
  if (!project) return Promise.resolve();
  const book = findDocument(ctx.store.getState(), bookId);
  const isNewsletter = book?.type === 'manuscript' && isNewsletterManuscript(book);
  const isPost = isNewsletter || project.projectType === 'blog';
  return once(ctx, `chapter ${bookId} ${parentId}`, async (choice) => {
    try {
      const answer = await ctx.bridge.documents.createChapter({
        projectId: project.id,
        manuscriptId: bookId,
        parentId: parentId ?? bookId,
        title: isPost
          ? ctx.t('common.draftTitle')
          : getNextChapterTitle(documents, ctx.terms(), bookId, parentId),
      });
      if (!answer) return;
      takeDocuments(ctx, choice, answer.documents);
      openCreated(ctx, choice, placeOf(answer, isNewsletter ? null : bookId));
    } catch (error) {
      // The toast is shown here, because the many buttons that create chapters don't await this function.
      sayFailed(ctx, choice, error);
    }
  });
}

function sayFailed({ showToast, t }: SessionContext, choice: Choice, error: unknown): void {
  if (choice.isHere()) showToast(hostSentence(error, t('common.error')), 'error');
}

const placeOf = ({ document }: DocumentResult, activeBookId: string | null): Partial<SessionState> => ({
  selectedDocumentId: document.id,
  activeBookId,
  activeSection: 'editor',
});

/** Opens a new document, unless the author has moved on since asking for it. */
function openCreated({ store }: SessionContext, choice: Choice, place: Partial<SessionState>): void {
  if (!choice.isLast()) return;
  pushNavFrame(store);
  store.setState(place);
}

export function createArticle(ctx: SessionContext): Promise<void> {
  const project = openProject(ctx);
  if (!project) return Promise.resolve();
  const input = { projectId: project.id, type: 'article', articleKind: 'blog' } as const;
  return once(ctx, `article ${project.id}`, (choice) =>
    createPost(ctx, choice, input, 'settings.createIssueFailed'),
  );
}

export function createNewsletterIssue(ctx: SessionContext, publicationId: string): Promise<void> {
  const project = openProject(ctx);
  if (!project) return Promise.resolve();
  const failed = 'misc.newsletters.createIssueFailed';
  const publication = findDocument(ctx.store.getState(), publicationId);
  if (publication?.type !== 'manuscript' || !isNewsletterManuscript(publication)) {
    ctx.showToast(ctx.t(failed), 'error');
    return Promise.resolve();
  }
  const input = {
    projectId: project.id,
    type: 'article',
    articleKind: NEWSLETTER,
    parentId: publicationId,
  } as const;
  return once(ctx, `issue ${publicationId}`, (choice) =>
    createPost(ctx, choice, input, failed, 'misc.newsletters.issueCreated'),
  );
}

async function createPost(
  ctx: SessionContext,
  choice: Choice,
  input: { projectId: string; type: 'article'; articleKind: 'blog' | 'newsletter'; parentId?: string },
  failed: string,
  succeeded?: string,
): Promise<void> {
  try {
    const answer = answered(
      await ctx.bridge.documents.createWorkspaceDocument({ ...input, title: ctx.t('common.draftTitle') }),
    );
    if (!choice.isHere()) return;
    takeDocuments(ctx, choice, answer.documents);
    // A post belongs to no book, so no book is active with it.
    openCreated(ctx, choice, placeOf(answer, null));
    if (succeeded) ctx.showToast(ctx.t(succeeded), 'success');
  } catch {
    if (choice.isHere()) ctx.showToast(ctx.t(failed), 'error');
  }
}

/** Creates a newsletter without opening it. Rejects on failure. */
export function createNewsletterPublication(
  ctx: SessionContext,
  { title, subtitle }: { title: string; subtitle?: string | null },
): Promise<void> {
  const project = openProject(ctx);
  if (!project || !title.trim()) return Promise.resolve();
  return once(ctx, `newsletter ${project.id}`, async (choice) => {
    const created = answered(
      await ctx.bridge.documents.createManuscript({
        projectId: project.id,
        title: title.trim(),
        subtitle,
        manuscriptKind: NEWSLETTER,
      }),
    );
    if (!choice.isHere()) return;
    takeDocuments(ctx, choice, created.documents);
    announceNewsletter(ctx, created.document);
  });
}
