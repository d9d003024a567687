/** What an AI request is about: the page that it is sent from, the open document and its book. */
import { type AIBookScope, resolveAIBookScope } from '../../../shared/books/bookStory';
import { isPostStyleDocument } from '../../../shared/books/classification';
import type { DocumentRecord, ProjectRecord, StyleProfileRecord, Terminology } from '../../../shared/records';
import { htmlToText } from '../../../shared/text/htmlToText';
import type { AIRequestOrigin } from '../../session/store';
import {
  canUseBookScope,
  createAIRequestOrigin,
  isDocumentInAIBookScope,
  isSameAIRequestOrigin,
} from '../context';
import type { AIEditorScope } from '../prompts';

export type AIAssistantMode = 'editor' | 'stats-journey' | 'home';

export interface RequestContextInput {
  mode: AIAssistantMode;
  document: DocumentRecord | null;
  documents: readonly DocumentRecord[];
  project: ProjectRecord | null;
  activeBookId: string | null;
  terms: Terminology;
  styleProfile: StyleProfileRecord | null;
}

export interface RequestContext extends RequestContextInput {
  /** The book that may be sent with a request; null for none. */
  bookScope: AIBookScope | null;
  origin: AIRequestOrigin;
  /** A blog post or a newsletter's issue. */
  isPost: boolean;
  isInBook: boolean;
  canUseBook: boolean;
  /** The document's text in the editor, or its stored text if that is empty. */
  sceneText: string;
}

/** Goes through all documents of the project, so it must not run on every render. */
export function resolveRequestContext(input: RequestContextInput): Omit<RequestContext, 'sceneText'> {
  const { mode, document, documents, project, activeBookId, terms } = input;
  const written = mode === 'editor' ? document : null;
  const bookScope =
    mode === 'stats-journey'
      ? null
      : resolveAIBookScope({
          documents,
          document: written,
          manuscriptId: activeBookId,
          projectId: project?.id,
        });
  return {
    ...input,
    bookScope,
    origin: createAIRequestOrigin({ projectId: project?.id, scope: bookScope, documentId: written?.id }),
    isPost: isPostStyleDocument(document, { projectType: project?.projectType, terms, documents }),
    isInBook: Boolean(document && bookScope && isDocumentInAIBookScope(document, bookScope)),
    canUseBook: Boolean(document && canUseBookScope(document, documents)),
  };
}

/** `editorPlainText` is empty while the document has no editor. */
export const readSceneText = (document: DocumentRecord | null, editorPlainText: string): string =>
  editorPlainText.trim() || (document ? htmlToText(document.content) : '');

export const isSameRequestContext = (one: RequestContext, next: RequestContext): boolean =>
  one.mode === next.mode && isSameAIRequestOrigin(one.origin, next.origin);

/** Books and parts have no text of their own: a question asked there is about the book. */
const HOLDS_PAGES: readonly string[] = ['manuscript', 'part'];
const holdsPages = ({ document }: RequestContext) => HOLDS_PAGES.includes(document?.type ?? '');

/** Whether the document has an editor, so that an answer can be inserted. */
export const hasTextEditor = (context: RequestContext): boolean =>
  context.mode === 'editor' && context.document !== null && !holdsPages(context);

export const offersBookScope = (context: RequestContext): boolean =>
  hasTextEditor(context) && context.canUseBook && !context.isPost;

export const effectiveScope = (context: RequestContext, chosen: AIEditorScope): AIEditorScope =>
  holdsPages(context) ? 'book' : chosen;

export const usesBookContext = (context: RequestContext, chosen: AIEditorScope): boolean =>
  context.mode === 'editor' &&
  !context.isPost &&
  context.bookScope !== null &&
  effectiveScope(context, chosen) === 'book' &&
  (holdsPages(context) || offersBookScope(context));

export const canContinueScene = (context: RequestContext): boolean =>
  hasTextEditor(context) && !context.isPost && context.isInBook && context.sceneText !== '';
