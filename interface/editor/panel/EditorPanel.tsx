import { type Editor, EditorContent } from '@tiptap/react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { DocumentRecord, ProjectRecord, Terminology } from '../../../shared/records';
import { getLocalizedDocumentTypeLabel, type Translator, useTranslation } from '../../i18n';
import { isInField } from '../../session/navigation/lastChoice';
import { useStore } from '../../session/observable';
import type { Gets, SessionCallbacks } from '../../session/pageProperties';
import type { PendingChapterMetadata, PendingInsertion } from '../../session/store';
import { getTerminology } from '../../session/terminology';
import { classes } from '../../ui';
import { EditorComments } from '../comments/EditorComments';
import { ImageSelectionToolbar } from '../images/ImageSelectionToolbar';
import { EditorMentions } from '../mentions/EditorMentions';
import type { SaveSession } from '../saving/saveSession';
import { commentDocumentTypes, entityMentionDocumentTypes } from '../schema/documentExtensions';
import {
  EDITOR_FULL_WIDTH_CHANGED_EVENT,
  getParagraphStyleClassName,
  readEditorFullWidth,
} from '../viewPreferences';
import { EditorHead } from './EditorHead';
import styles from './EditorPanel.module.css';
import { EmptyEditor } from './EmptyEditor';
import { TextToolbar } from './TextToolbar';
import { showPlace } from './textPlace';
import type { EditorTools } from './tools';
import { useFocusMode } from './useFocusMode';
import { usePendingTexts } from './usePendingTexts';
import { useDocumentField, useOpenDocument, useSaveSession } from './useSaveSession';

export interface EditorPanelProperties
  extends Gets<
    | 'onDocumentSaved'
    | 'onOpenChapter'
    | 'onDocumentsChanged'
    | 'onSectionChange'
    | 'onPendingInsertionApplied'
    | 'onPendingChapterMetadataApplied'
  > {
  tools: EditorTools;
  document: DocumentRecord | null;
  documents: DocumentRecord[];
  /** The database path: writing minutes are kept for each workspace. */
  databasePath: string | null;
  terms: Terminology;
  project: ProjectRecord | null;
  hasOtherProjects: boolean;
  workspaceError: string | null;
  pendingInsertion: PendingInsertion | null;
  pendingChapterMetadata: PendingChapterMetadata | null;
  entityLinksEnabled: boolean;
  focusedCommentId: string | null;
  /** Rises with every request, so that focusing the same comment again is noticed. */
  commentFocusNonce: number;
  commentComposerOpen: boolean;
  /** Rises whenever comments were changed. */
  commentsRefreshKey: number;
  pendingCommentRemovalId: string | null;
  /** `html` only when the editor was just created or has loaded a document. */
  onEditorContentChange(plainText: string, wordCount: number, html?: string): void;
  onFocusModeChange(isOn: boolean): void;
  onLinkNavigate(entityType: string, entityId: string): void;
  /** Absent while nothing can rewrite. */
  onRewriteSelection?: SessionCallbacks['onRewriteSelection'];
  onCommentActivated(commentId: string): void;
  onCommentComposerOpenChange(isOpen: boolean): void;
  onPendingCommentRemovalHandled(): void;
  onCommentsRefresh(): void;
}

/** The page on which the author writes. It only arranges: saving, text and each control have files of their own. */
export function EditorPanel(panel: EditorPanelProperties) {
  const { terms } = panel;
  const t = useTranslation();
  const { saving, text } = useSaveSession({
    ...panel,
    placeholder: placeholderFor(panel.document, terms, t),
  });
  const document = useShownDocument(panel.document, saving);
  const { editor, place } = useStore(text.store, (state) => state);
  const paragraphStyle = useDocumentField(saving, 'paragraphStyle');
  const isFullWidth = useFullWidth();
  const [isFocused, toggleFocus] = useFocusMode(editor, document !== null, panel.onFocusModeChange);
  usePendingTexts(panel, editor, document?.id, saving);
  const page = useRef<HTMLDivElement>(null);

  const documentId = document?.id;
  const isNewSection = document?.type === 'section' && document.createdAt === document.updatedAt;
  useLayoutEffect(() => {
    if (!documentId || !editor) return;
    if (!place?.line) page.current?.closest('main')?.scrollTo(0, 0);
    if (place) showPlace(editor, place);
  }, [documentId, editor, place]);
  useLayoutEffect(() => {
    if (!documentId || !editor) return;
    const { activeElement } = window.document;
    // With the keyboard one steps on through the chapters.
    const isWritten =
      place?.caret != null && !activeElement?.matches(':is(a, button, textarea):focus-visible');
    // An empty text waits for its first word, but whoever steps through the chapters stays at their arrows.
    const isWaiting = (isNewSection || editor.isEmpty) && !page.current?.contains(activeElement);
    if ((!isWaiting && !isWritten) || isInField()) return;
    if (isNewSection) selectDots(editor);
    editor.view.focus();
  }, [documentId, editor]);

  const title = document?.title;
  useLayoutEffect(() => {
    // Until it has a name, the text is called what its placeholder says.
    if (title && editor) editor.view.dom.ariaLabel = title;
  }, [title, editor]);

  if (!panel.document) return <EmptyEditor terms={terms} onSectionChange={panel.onSectionChange} />;
  if (!document || !editor) return null;
  const { type, sourcePath } = document;
  const tools = { ...panel.tools, Comments: EditorComments, Mentions: EditorMentions };
  const tool = (name: keyof typeof tools, isOffered = true) => {
    const Tool = tools[name];
    return (
      isOffered && <Tool key={`${name} ${document.id}`} {...{ editor, text, saving, document, panel }} />
    );
  };
  return (
    <div
      ref={page}
      className={classes('editor-column', getParagraphStyleClassName(paragraphStyle), styles.page)}
      data-full-width={isFullWidth || undefined}
      data-focus-mode={isFocused || undefined}
    >
      <EditorHead {...{ panel, document, saving, editor, tool, isFocused, toggleFocus }} />
      <div className={styles.image}>
        <ImageSelectionToolbar editor={editor} />
      </div>
      <TextToolbar editor={editor} document={document} panel={panel} />
      {tool('Comments', commentDocumentTypes.has(type))}
      {sourcePath && (
        <p className={classes('meta', styles.imported)}>
          {t('editor.panel.importedFrom')} {sourcePath}
        </p>
      )}
      <EditorContent key={editor.instanceId} editor={editor} />
      {tool('Mentions', panel.entityLinksEnabled && entityMentionDocumentTypes.has(type))}
      {!isFocused && (
        <>
          {tool('NoteMetadata', type === 'research' || type === 'note')}
          {tool('Links', panel.entityLinksEnabled && panel.project !== null)}
        </>
      )}
    </div>
  );
}

/** The document whose text the editor holds: for one drawing after another was chosen still the one before. */
function useShownDocument(chosen: DocumentRecord | null, saving: SaveSession): DocumentRecord | null {
  const heldId = useOpenDocument(saving, ({ id }) => id);
  const shown = useRef<DocumentRecord | null>(null);
  if (!chosen || chosen.id === heldId) shown.current = chosen;
  return shown.current;
}

/** A new dedication begins with "For …": what is typed first takes the place of the dots. */
function selectDots({ state, commands }: Editor): void {
  state.doc.descendants((node, from) => {
    const dots = from + (node.text?.indexOf('…') ?? -1);
    if (dots >= from) commands.setTextSelection({ from: dots, to: dots + 1 });
  });
}

/** Notes, research and posts have a name of their own; all else is a chapter in the project's words. */
function placeholderFor(document: DocumentRecord | null, { chapter }: Terminology, t: Translator): string {
  const isOther = document?.type === 'note' || document?.type === 'research';
  const post = document?.type === 'article' && getTerminology(document.articleKind ?? 'blog', t).chapter;
  const name = isOther ? getLocalizedDocumentTypeLabel(document.type, t) : post || chapter;
  return t('editor.panel.placeholder', { chapter: name.toLocaleLowerCase() });
}

/** The settings change it while the editor is open. */
function useFullWidth(): boolean {
  const [isFullWidth, setIsFullWidth] = useState(readEditorFullWidth);
  useEffect(() => {
    const read = () => setIsFullWidth(readEditorFullWidth());
    window.addEventListener(EDITOR_FULL_WIDTH_CHANGED_EVENT, read);
    return () => window.removeEventListener(EDITOR_FULL_WIDTH_CHANGED_EVENT, read);
  }, []);
  return isFullWidth;
}
