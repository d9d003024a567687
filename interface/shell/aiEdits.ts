/** Puts the assistant's texts into documents, and requests rewrites of a selection and style analyses. */
import { resolveAIBookScope } from '../../shared/books/bookStory';
import type { DocumentRecord } from '../../shared/records';
import { stripAuthorImagesFromHtml } from '../../shared/text/authorImage';
import { htmlToText } from '../../shared/text/htmlToText';
import { resolveWritingAnalysisDocuments } from '../ai/analysis/scope';
import { createAIRequestOrigin, isDocumentInAIBookScope, isSameAIRequestOrigin } from '../ai/context';
import { buildRewritePrompt } from '../ai/prompts';
import { authorJourney } from '../editor/saving/authorJourney';
import type { SessionContext } from '../session/context';
import { choose } from '../session/navigation/lastChoice';
import type { WritingAnalysisScope } from '../session/pageProperties';
import {
  findDocument,
  type PendingInsertion,
  type SessionState,
  type SessionStore,
  selectedDocument,
  type TextSelection,
} from '../session/store';
import { hasUnsavedText, saveTexts } from '../session/unsavedWork';

const paragraphsOf = (text: string): string[] =>
  text
    .trim()
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => paragraph !== '');

const escapeText = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

const revisionHtml = (text: string): string =>
  paragraphsOf(text)
    .map((paragraph) => `<p>${escapeText(paragraph).replaceAll('\n', '<br>')}</p>`)
    .join('\n');

/**
 * Replaces the whole content of a document. Returns the saved record, null if nothing was saved, or "changed" if the
 * document's words match none of the contents in `madeFrom`. The text of the open document is replaced in the editor,
 * as one undo step: if it were saved directly, the editor's next autosave would overwrite it.
 */
export async function applyAIRevision(
  ctx: SessionContext,
  { text, documentId, madeFrom }: { text: string; documentId: string; madeFrom?: readonly string[] },
  onSaved: (document: DocumentRecord) => void,
): Promise<DocumentRecord | 'changed' | null> {
  const { store, bridge } = ctx;
  if (text.trim() === '') return null;
  const choice = choose();
  await saveTexts();
  const document = findDocument(store.getState(), documentId);
  if (!document || !choice.isHere() || hasUnsavedText(documentId)) return null;
  const words = htmlToText(document.content);
  if (madeFrom && !madeFrom.some((content) => htmlToText(content) === words)) return 'changed';
  const { activeSection, selectedDocumentId, databasePath } = store.getState();
  if (activeSection === 'editor' && selectedDocumentId === documentId) {
    await insertIntoEditor(store, { documentId, text, selection: { from: 0, to: Number.MAX_SAFE_INTEGER } });
    await saveTexts();
    return hasUnsavedText(documentId) ? null : findDocument(store.getState(), documentId);
  }
  const { id, title, status, sceneType, paragraphStyle } = document;
  // The assistant got only the words. The images follow the new ones, as in the editor.
  const images = stripAuthorImagesFromHtml(document.content, () => true).removed;
  const answer = await bridge.documents.saveDocument({
    ...{ id, title, status, sceneType, paragraphStyle },
    content: [revisionHtml(text), ...images.map(({ figure }) => figure)].join('\n'),
    wordCount: text.match(/\S+/g)?.length ?? 0,
  });
  if (!answer) return null;
  // Credits the author's new words. Must run before `onSaved` replaces the old word count in the document list.
  authorJourney.notifyDocumentWordsSaved?.(documentId, answer.document.wordCount, databasePath);
  onSaved(answer.document);
  return answer.document;
}

/** Resolves when the insertion is no longer pending, whether the editor could apply it or not. */
function insertIntoEditor(store: SessionStore, insertion: Omit<PendingInsertion, 'nonce'>): Promise<void> {
  const pendingInsertion = { ...insertion, nonce: Date.now() };
  return new Promise((resolve) => {
    const stop = store.subscribe(() => {
      if (store.getState().pendingInsertion === pendingInsertion) return;
      stop();
      resolve();
    });
    store.setState({ pendingInsertion });
  });
}

export function insertAIText({ store }: SessionContext, text: string, documentId: string): void {
  if (findDocument(store.getState(), documentId))
    store.setState({ pendingInsertion: { documentId, text, nonce: Date.now() } });
}

export function applyChapterMetadata(
  { store }: SessionContext,
  { title, subtitle }: { title: string; subtitle: string },
): void {
  const documentId = store.getState().selectedDocumentId;
  if (documentId)
    store.setState({ pendingChapterMetadata: { documentId, title, subtitle, nonce: Date.now() } });
}

/** The book for an AI request: that of the open text, or without one the active book. Null if the two differ. */
const bookScope = (state: SessionState) =>
  resolveAIBookScope({
    documents: state.documents,
    document: selectedDocument(state),
    manuscriptId: state.activeBookId,
    projectId: state.project?.id,
  });

const rewriteOrigin = (state: SessionState) =>
  createAIRequestOrigin({
    projectId: state.project?.id,
    scope: bookScope(state),
    documentId: state.selectedDocumentId,
  });

export async function rewriteSelection(
  ctx: SessionContext,
  { text, selection }: { text: string; selection: TextSelection },
): Promise<void> {
  const { store, work, bridge, t, showToast } = ctx;
  const state = store.getState();
  const document = selectedDocument(state);
  const scope = bookScope(state);
  if (!document || !scope || !isDocumentInAIBookScope(document, scope)) {
    showToast(t('ai.assistant.rewriteUnavailable'), 'error');
    return;
  }
  dismissRewrite(ctx);
  const request = work.rewriteRequests;
  const rewrite = { documentId: document.id, originalText: text, origin: rewriteOrigin(state), selection };
  store.setState({ rewriteState: { ...rewrite, rewrittenText: '', isLoading: true } });
  const prompt = buildRewritePrompt(text, state.styleProfile, scope);
  const answer = await bridge.ai.generateText({ prompt }).catch(() => null);
  if (work.rewriteRequests !== request) return;
  const rewrittenText = answer?.text.trim() ?? '';
  const replacementError = answer?.isCutOff ? 'cut-off' : undefined;
  store.setState({
    rewriteState: rewrittenText ? { ...rewrite, rewrittenText, isLoading: false, replacementError } : null,
  });
  if (!rewrittenText) showToast(t('common.aiRewriteFailed'), 'error');
}

export function replaceSelection({ store }: SessionContext): void {
  const state = store.getState();
  const { rewriteState: rewrite } = state;
  const isReady = rewrite && !rewrite.isLoading && !rewrite.replacementPending && rewrite.rewrittenText;
  if (!isReady || !rewrite.selection || !isSameAIRequestOrigin(rewrite.origin, rewriteOrigin(state))) return;
  const { documentId, originalText, rewrittenText, selection } = rewrite;
  store.setState({
    pendingInsertion: {
      ...{ documentId, text: rewrittenText, nonce: Date.now(), selection },
      kind: 'rewrite',
      expectedText: originalText,
    },
    rewriteState: { ...rewrite, replacementPending: true, replacementError: undefined },
  });
}

/** Closes the assistant's rewrite of a selection. A response that is still to come will be ignored. */
export function dismissRewrite({ store, work }: SessionContext): void {
  work.rewriteRequests += 1;
  store.setState(({ pendingInsertion }) => ({
    rewriteState: null,
    pendingInsertion: pendingInsertion?.kind === 'rewrite' ? null : pendingInsertion,
  }));
}

/** Closes the rewrite if the author has gone to another text, book or project. */
export function leaveRewrite(ctx: SessionContext, state: SessionState): void {
  const { rewriteState } = state;
  if (rewriteState && !isSameAIRequestOrigin(rewriteState.origin, rewriteOrigin(state))) dismissRewrite(ctx);
}

export async function analyzeStyle(
  { store, bridge }: SessionContext,
  scope: WritingAnalysisScope,
): Promise<void> {
  const choice = choose();
  const { project, activeBookId, selectedDocumentId } = store.getState();
  if (!project) return;
  await saveTexts();
  if (!choice.isHere()) return;
  const sources = resolveWritingAnalysisDocuments({
    documents: store.getState().documents,
    projectId: project.id,
    bookId: activeBookId,
    documentId: selectedDocumentId,
    scope,
  });
  if (sources.length === 0) throw new Error('No prose in the selected scope.');
  const documentIds = sources.map(({ id }) => id);
  if (documentIds.some(hasUnsavedText)) throw new Error('Draft save is incomplete.');
  const answer = await bridge.style.analyze({ projectId: project.id, documentIds });
  if (!answer) throw new Error('Analysis unavailable.');
  if (choice.isHere()) store.setState({ styleProfile: answer.styleProfile });
}
