/**
 * What the pages of the main region have in common. Pages know neither the session nor the bridge's navigation: they
 * declare the properties that they need and ask for changes through these callbacks, so each can be shown alone.
 */
import type {
  DocumentRecord,
  FirstBookInput,
  GraphNode,
  ReferenceMentionTarget,
  TaggedEntity,
  WorkspacePreferences,
  WorkspaceSnapshot,
} from '../../shared/records';
import type { SectionId, TextSelection } from './store';

/** Every change a view can ask the session for. Pages receive the few they need, under these names. */
export interface SessionCallbacks {
  /** Answers whether the section was entered: unsaved work may hold the author back. */
  onSectionChange(section: SectionId): boolean;
  /** In the navigation: the section that is open shows its list again. */
  onSectionPress(section: SectionId): void;
  onNavigateBack(): void;
  onNavigateForward(): void;
  /** `createdDocument` stands for a document that the list does not hold yet. */
  onSelectDocument(documentId: string, createdDocument?: DocumentRecord): void;
  onOpenDocument(documentId: string, createdDocument?: DocumentRecord): void;
  onActiveBookChange(bookId: string): void;
  onOpenChapter(chapterId: string): void;
  onBackToBook(bookId: string): Promise<void>;
  onLinkNavigate(entityType: string, entityId: string, projectId?: string): Promise<void>;
  onGraphNodeNavigate(node: GraphNode): Promise<void>;
  /** Rejects with "Unavailable" when the record cannot be opened. */
  onTagNavigate(entity: TaggedEntity): Promise<void>;
  /** Rejects with "Reference mention unavailable.". */
  onReferenceMentionNavigate(target: ReferenceMentionTarget): Promise<void>;
  onOpenGraph(entityType: string, entityId: string, characterTab?: string): void;
  onOpenTag(tagId: string): void;
  onTagDeleted(): void;
  onDeleteDocument(documentId: string): Promise<void>;
  /** For a page that deleted a document itself: the list without it may look like a change of the only one left. */
  onDocumentDeleted(documentId: string): void;
  onWorkspaceRestored(snapshot: WorkspaceSnapshot): void;
  onDocumentSaved(document: DocumentRecord, documents?: DocumentRecord[]): void;
  onDocumentsChanged(documents: DocumentRecord[]): void;
  onDocumentsPatched(documents: DocumentRecord[]): void;
  onCreateManuscript(options?: Partial<FirstBookInput>): Promise<void>;
  onCreateChapter(bookId: string, parentId?: string | null): Promise<void>;
  onCreateArticle(): Promise<void>;
  onCreateNewsletterIssue(publicationId: string): Promise<void>;
  onCreateNewsletterPublication(input: NewsletterInput): Promise<void>;
  onImportDocuments(filePaths?: string[]): Promise<void>;
  onPluginsChanged(enabledPluginIds: string[]): void;
  onNavPreferencesChange(change: Partial<WorkspacePreferences>): void;
  onProjectTabChange(tab: string): void;
  onDismissNavigationNotice(): void;
  onEntityFocusHandled(): void;
  onGraphFocusHandled(): void;
  onAuthorFocusHandled(): void;
  onPendingInsertionApplied(result?: InsertionResult): void;
  onPendingChapterMetadataApplied(): void;
  /** Answers the saved document; null when it was not saved, "changed" when it holds none of `madeFrom` any more. */
  onApplyAIRevision(revision: {
    text: string;
    documentId: string;
    madeFrom?: readonly string[];
  }): Promise<DocumentRecord | 'changed' | null>;
  onInsertAIText(text: string, documentId: string): void;
  onApplyChapterMetadata(metadata: { title: string; subtitle: string }): void;
  onRewriteSelection(input: { text: string; selection: TextSelection }): Promise<void>;
  onReplaceSelection(): void;
  onDismissRewrite(): void;
  /** Rejects with what stood in the way. */
  onAnalyzeStyle(scope: WritingAnalysisScope): Promise<void>;
}

export type WritingAnalysisScope = 'chapter' | 'book';

interface NewsletterInput {
  title: string;
  subtitle?: string | null;
}

interface InsertionResult {
  kind?: 'rewrite';
  status: 'applied' | 'stale';
}

/** The named callbacks, as a page declares them among its properties. */
export type Gets<Name extends keyof SessionCallbacks> = Pick<SessionCallbacks, Name>;

/** "force-generated" prints the generated title page although the book has one of its own. */
export type TitlePageMode = 'auto' | 'force-generated';

/** A page that reveals the focused record and then calls `onEntityFocusHandled`. */
export interface EntityPageProperties extends Gets<'onEntityFocusHandled'> {
  projectId: string;
  documents: DocumentRecord[];
  focusEntityId: string | null;
}

/** "book" when the author came from a book's page; "global" otherwise. */
export type EntryContext = 'book' | 'global';

/** The character whose connection is followed, as far as the rail needs it. */
export interface ConnectionSource {
  id: string;
  projectId: string;
  manuscriptId: string | null;
}
