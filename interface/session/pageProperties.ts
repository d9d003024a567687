/**
 * What each page of the main region is given. Pages know neither the session nor the bridge's navigation:
 * they read these properties and ask for changes through these callbacks, so each can be shown alone.
 */
import type { LucideIcon } from 'lucide-react';
import type {
  DocumentRecord,
  FirstBookInput,
  GraphNode,
  ProjectRecord,
  ReferenceMentionTarget,
  StyleProfileRecord,
  TaggedEntity,
  Terminology,
  WorkspacePreferences,
  WorkspaceSnapshot,
} from '../../shared/records';
import type { WritingAnalysisScope } from '../ai/analysis/scope';
import type {
  EntityFocus,
  PendingChapterMetadata,
  PendingInsertion,
  SectionId,
  SessionState,
  TextSelection,
} from './store';

/** Every change a view can ask the session for. Pages receive the few they need, under these names. */
export interface SessionCallbacks {
  /** Answers whether the section was entered: a leave guard may refuse. */
  onSectionChange(section: SectionId): boolean;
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

interface NewsletterInput {
  title: string;
  subtitle?: string | null;
}

interface InsertionResult {
  kind?: 'rewrite';
  status: 'applied' | 'stale';
}

type Gets<Name extends keyof SessionCallbacks> = Pick<SessionCallbacks, Name>;

export interface DashboardPageProperties
  extends Gets<
    | 'onSelectDocument'
    | 'onSectionChange'
    | 'onDocumentsChanged'
    | 'onCreateManuscript'
    | 'onCreateChapter'
    | 'onDeleteDocument'
  > {
  projectId: string | null;
  databasePath: string | null;
  documents: DocumentRecord[];
  terms: Terminology;
  writingStatsEnabled: boolean;
}

export interface SettingsPageProperties extends Gets<'onImportDocuments' | 'onWorkspaceRestored'> {
  /** The assistant or the manuscript analysis is on. */
  aiEnabled: boolean;
  ollamaEnabled: boolean;
  projectId: string | null;
  onOpenLocation(projectId: string, locationId: string): void;
}

/** "force-generated" prints the generated title page although the book has one of its own. */
export type TitlePageMode = 'auto' | 'force-generated';

export interface ProjectPageProperties
  extends Gets<
    | 'onCreateChapter'
    | 'onDocumentsChanged'
    | 'onDocumentsPatched'
    | 'onDeleteDocument'
    | 'onDocumentDeleted'
    | 'onProjectTabChange'
    | 'onOpenDocument'
    | 'onSelectDocument'
  > {
  manuscriptId: string;
  workspaceProjectId: string;
  databasePath: string | null;
  projectName: string;
  terms: Terminology;
  documents: DocumentRecord[];
  enabledPluginIds: string[];
  activeTab: string;
  bookDataStatus: 'loading' | 'refreshing' | 'ready';
  selectedDocumentId: string | null;
  titlePageMode: TitlePageMode;
  onOpenWorkspaceSection(section: SectionId): void;
  onLinkNavigate(entityType: string, entityId: string): void;
  onQuickViewEntity(entity: { type: string; id: string }): void;
  onViewAllStoryEntities(type: string): void;
}

export interface ManuscriptsPageProperties
  extends Gets<
    'onCreateChapter' | 'onCreateManuscript' | 'onDeleteDocument' | 'onSelectDocument' | 'onDocumentsChanged'
  > {
  documents: DocumentRecord[];
  projectId: string | null;
  databasePath: string | null;
  terms: Terminology;
}

export interface PostsPageProperties
  extends Gets<'onCreateChapter' | 'onSelectDocument' | 'onDeleteDocument' | 'onDocumentsChanged'> {
  variant: 'blog' | 'newsletter';
  documents: DocumentRecord[];
  terms: Terminology;
  projectId: string | null;
  selectedDocumentId: string | null;
  showSeries: boolean;
  onCreateArticle(): Promise<void> | void;
  /** Newsletters only. */
  onCreateIssue?(publicationId: string): Promise<void>;
  onCreateManuscript(input?: Partial<FirstBookInput>): Promise<void>;
}

export interface LibraryPageProperties extends Gets<'onImportDocuments' | 'onSelectDocument'> {
  documents: DocumentRecord[];
  terms: Terminology;
  selectedDocumentId: string | null;
}

export interface TagsWorkspaceProperties extends Gets<'onOpenTag' | 'onTagDeleted'> {
  workspacePath: string;
  tagId: string | null;
  onBack(): void;
  /** Rejects with "Unavailable" when the record cannot be opened. */
  onNavigate(entity: TaggedEntity): Promise<void>;
}

export interface ReferenceLibraryWorkspaceProperties {
  workspacePath: string;
  /** The entry to reveal; then `onFocusHandled` is called. */
  focusId: string | null;
  onMentionNavigate: SessionCallbacks['onReferenceMentionNavigate'];
  onFocusHandled(): void;
}

/** A page that reveals the focused record and then calls `onEntityFocusHandled`. */
interface EntityPageProperties extends Gets<'onEntityFocusHandled'> {
  projectId: string;
  documents: DocumentRecord[];
  focusEntityId: string | null;
}

export interface ItemsWorkspaceProperties extends EntityPageProperties {
  initialBookId: string | null;
  onBookChange(bookId: string): void;
  onNavigate: SessionCallbacks['onLinkNavigate'];
}

export interface GraphViewPageProperties extends Gets<'onGraphNodeNavigate'> {
  /** The workspace's folder. */
  workspacePath: string;
  tagsEnabled: boolean;
  focusEntity: EntityFocus | null;
  onTagNavigate(tagId: string): void;
  onFocusHandled(): void;
  onOpenPlugins(): void;
  onReferenceNavigate(referenceId: string): void;
}

/** "book" when the author came from a book's page; "global" otherwise. */
export type EntryContext = 'book' | 'global';

export interface LocationsTabProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  /** "" when none is known. */
  workspacePath: string;
  activeBookId: string | null;
  entryContext: EntryContext;
  entityLinksEnabled: boolean;
}

/** Of `OrganizationsTab` and `SecretsTab`. */
export interface StoryListTabProperties extends EntityPageProperties, Gets<'onLinkNavigate'> {
  /** Absent: every record of the project. A book or null: its own records and those of the whole project. */
  manuscriptId?: string | null;
  entityLinksEnabled: boolean;
}

export interface TimelineTabProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  manuscriptId: string | null;
  entityLinksEnabled: boolean;
}

export interface ContributorsWorkspaceProperties {
  projectId: string;
  documents: DocumentRecord[];
  focusId: string | null;
  onFocusHandled(): void;
}

/** The character whose connection is followed, as far as the rail needs it. */
export interface ConnectionSource {
  id: string;
  projectId: string;
  manuscriptId: string | null;
}

export interface CharactersWorkspaceProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  activeBookId: string | null;
  entryContext: EntryContext;
  aiEnabled: boolean;
  focusCharacterTab?: string;
  entityLinksEnabled: boolean;
  onConnectionNavigate(type: string, id: string, character: ConnectionSource): void;
  onSelectionChanged(): void;
}

export interface WorkspaceDocumentsPageProperties
  extends Gets<'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument'> {
  icon: LucideIcon;
  eyebrow: string;
  title: string;
  subtitle: string;
  documentType: 'research';
  projectId: string;
  documents: DocumentRecord[];
  selectedDocumentId: string | null;
}

export interface NotesPageProperties
  extends Gets<'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument' | 'onLinkNavigate'> {
  /** "" in a workspace without documents. */
  projectId: string;
  project: ProjectRecord | null;
  documents: DocumentRecord[];
  terms: Terminology;
  activeSection: SectionId;
}

export interface MediaPageProperties {
  databasePath: string | null;
  projectId: string;
  /** Something changed the documents of the project in the host; ends when the list is read again. */
  onDocumentsOutdated(): Promise<void>;
}

export interface PluginsPageProperties extends Gets<'onPluginsChanged'> {
  pluginStatus: SessionState['pluginStatus'];
  enabledPluginIds: string[];
}

export interface WritingStatsPageProperties {
  documents: DocumentRecord[];
  projects: ProjectRecord[];
  styleProfile: StyleProfileRecord | null;
  terms: Terminology;
  dailyGoalWords?: number;
  projectId: string | null;
  databasePath: string | null;
  onOpenPlugins(): void;
}

export interface ActivityPageProperties extends Gets<'onSelectDocument' | 'onDocumentsChanged'> {
  projectId: string | null;
  documents: DocumentRecord[];
  terms: Terminology;
}

export interface GeneratedTitlePagePanelProperties {
  manuscript: DocumentRecord;
  authorName: string | null;
  customTitlePages: DocumentRecord[];
  titlePagePrintMode: TitlePageMode;
  onEditBookDetails(): void;
  onUseGenerated(): void;
  onKeepCustom(documentId: string): void;
}

export interface PartEditorPanelProperties extends Gets<'onDocumentsChanged'> {
  part: DocumentRecord;
  projectId: string;
  manuscriptId: string;
}

export interface EditorPanelProperties
  extends Gets<
    | 'onDocumentSaved'
    | 'onOpenChapter'
    | 'onDocumentsChanged'
    | 'onSectionChange'
    | 'onPendingInsertionApplied'
    | 'onPendingChapterMetadataApplied'
  > {
  document: DocumentRecord | null;
  documents: DocumentRecord[];
  /** The database path: writing minutes are kept for each workspace. */
  databasePath: string | null;
  terms: Terminology;
  project: ProjectRecord | null;
  workspaceError: string | null;
  pendingInsertion: PendingInsertion | null;
  pendingChapterMetadata: PendingChapterMetadata | null;
  aiEnabled: boolean;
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

/** Every page of the main region by its name. */
export interface PageProperties {
  DashboardPage: DashboardPageProperties;
  SettingsPage: SettingsPageProperties;
  ProjectPage: ProjectPageProperties;
  ManuscriptsPage: ManuscriptsPageProperties;
  PostsPage: PostsPageProperties;
  LibraryPage: LibraryPageProperties;
  TagsWorkspace: TagsWorkspaceProperties;
  ReferenceLibraryWorkspace: ReferenceLibraryWorkspaceProperties;
  ItemsWorkspace: ItemsWorkspaceProperties;
  GraphViewPage: GraphViewPageProperties;
  LocationsTab: LocationsTabProperties;
  OrganizationsTab: StoryListTabProperties;
  SecretsTab: StoryListTabProperties;
  ContributorsWorkspace: ContributorsWorkspaceProperties;
  CharactersWorkspace: CharactersWorkspaceProperties;
  WorkspaceDocumentsPage: WorkspaceDocumentsPageProperties;
  NotesPage: NotesPageProperties;
  TimelineTab: TimelineTabProperties;
  MediaPage: MediaPageProperties;
  PluginsPage: PluginsPageProperties;
  WritingStatsPage: WritingStatsPageProperties;
  ActivityPage: ActivityPageProperties;
  AboutPage: object;
  HelpPage: object;
  GeneratedTitlePagePanel: GeneratedTitlePagePanelProperties;
  PartEditorPanel: PartEditorPanelProperties;
  EditorPanel: EditorPanelProperties;
}
