/**
 * Property types that the pages of the main region share. Pages don't use the session's store: they get its data as
 * properties and request changes through these callbacks, so that tests can render each page alone.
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

/** The changes that views can request from the session. Each page receives only those that it needs. */
export interface SessionCallbacks {
  /** Returns false if the section did not open, e.g. because of unsaved changes. */
  onSectionChange(section: SectionId): boolean;
  /** A click on a section in the navigation. If it is open already, it returns to its list. */
  onSectionPress(section: SectionId): void;
  onNavigateBack(): void;
  onNavigateForward(): void;
  /** `createdDocument`: the record of a new document that isn't in `documents` yet. */
  onSelectDocument(documentId: string, createdDocument?: DocumentRecord): void;
  onOpenDocument(documentId: string, createdDocument?: DocumentRecord): void;
  onActiveBookChange(bookId: string): void;
  onOpenChapter(chapterId: string): void;
  onBackToBook(bookId: string): Promise<void>;
  onLinkNavigate(entityType: string, entityId: string, projectId?: string): Promise<void>;
  onGraphNodeNavigate(node: GraphNode): Promise<void>;
  /** If the record cannot be opened, rejects with "Unavailable" or shows a toast. */
  onTagNavigate(entity: TaggedEntity): Promise<void>;
  /** Rejects with "Reference mention unavailable." if the target doesn't exist. */
  onReferenceMentionNavigate(target: ReferenceMentionTarget): Promise<void>;
  onOpenGraph(entityType: string, entityId: string, characterTab?: string): void;
  onOpenTag(tagId: string): void;
  onTagDeleted(): void;
  onDeleteDocument(documentId: string): Promise<void>;
  /** Call this after a deletion: `onDocumentsChanged` takes a list of one document for an update, and removes none. */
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
  /** The saved document; null if nothing was saved; "changed" if the author edited the text after the AI read it. */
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
  /** Rejects with the reason if the analysis failed. */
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

/** Picks the callbacks that a page declares among its properties. */
export type Gets<Name extends keyof SessionCallbacks> = Pick<SessionCallbacks, Name>;

/** "force-generated" prints the generated title page even if the author has written one. */
export type TitlePageMode = 'auto' | 'force-generated';

/** For pages that select the record `focusEntityId` and then call `onEntityFocusHandled`. */
export interface EntityPageProperties extends Gets<'onEntityFocusHandled'> {
  projectId: string;
  documents: DocumentRecord[];
  focusEntityId: string | null;
}

/** "book" when the author came from a book's page; "global" otherwise. */
export type EntryContext = 'book' | 'global';

/** The character from whose connections a record was opened in the rail. */
export interface ConnectionSource {
  id: string;
  projectId: string;
  manuscriptId: string | null;
}
