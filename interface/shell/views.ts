/**
 * The views that other folders give to the shell, a line each. The code of a page is fetched when it is first shown,
 * or before, while the window is idle.
 */
import type { ComponentType } from 'react';
import type {
  DocumentRecord,
  OnboardingInput,
  ProjectRecord,
  StyleProfileRecord,
  Terminology,
} from '../../shared/records';
import type { EditorRailMode } from '../editor/viewPreferences';
import type { PageProperties, SessionCallbacks, TitlePageMode } from '../session/pageProperties';
import type { ReleaseNoteEntry, RewriteState, SectionId, SessionState } from '../session/store';
import type { EntityReference, FrameState } from './frame/frameStore';
import { lazy } from './pages/fetchedPages';

export const pages: { [Name in keyof PageProperties]: ComponentType<PageProperties[Name]> } = {
  DashboardPage: lazy(async () => ({ default: (await import('../books/home/DashboardPage')).DashboardPage })),
  SettingsPage: lazy(async () => ({
    default: (await import('../settings/general/SettingsPage')).SettingsPage,
  })),
  ProjectPage: lazy(async () => ({ default: (await import('../books/bookPage/ProjectPage')).ProjectPage })),
  ManuscriptsPage: lazy(async () => ({
    default: (await import('../books/library/ManuscriptsPage')).ManuscriptsPage,
  })),
  PostsPage: lazy(async () => ({ default: (await import('../books/posts/PostsPage')).PostsPage })),
  LibraryPage: lazy(async () => ({
    default: (await import('../library/documents/LibraryPage')).LibraryPage,
  })),
  TagsWorkspace: lazy(async () => ({
    default: (await import('../storybible/tags/TagsWorkspace')).TagsWorkspace,
  })),
  ReferenceLibraryWorkspace: lazy(async () => ({
    default: (await import('../library/references/ReferenceLibraryWorkspace')).ReferenceLibraryWorkspace,
  })),
  ItemsWorkspace: lazy(async () => ({
    default: (await import('../storybible/items/ItemsWorkspace')).ItemsWorkspace,
  })),
  GraphViewPage: lazy(async () => ({ default: (await import('../graph/GraphViewPage')).GraphViewPage })),
  LocationsTab: lazy(async () => ({
    default: (await import('../storybible/locations/LocationsTab')).LocationsTab,
  })),
  OrganizationsTab: lazy(async () => ({
    default: (await import('../storybible/records/OrganizationsTab')).OrganizationsTab,
  })),
  SecretsTab: lazy(async () => ({
    default: (await import('../storybible/records/SecretsTab')).SecretsTab,
  })),
  ContributorsWorkspace: lazy(async () => ({
    default: (await import('../storybible/contributors/ContributorsWorkspace')).ContributorsWorkspace,
  })),
  CharactersWorkspace: lazy(async () => ({
    default: (await import('../storybible/characters/CharactersWorkspace')).CharactersWorkspace,
  })),
  WorkspaceDocumentsPage: lazy(async () => ({
    default: (await import('../books/research/WorkspaceDocumentsPage')).WorkspaceDocumentsPage,
  })),
  NotesPage: lazy(async () => ({ default: (await import('../library/notes/NotesPage')).NotesPage })),
  TimelineTab: lazy(async () => ({
    default: (await import('../storybible/timeline/TimelineTab')).TimelineTab,
  })),
  MediaPage: lazy(async () => ({ default: (await import('../library/media/MediaPage')).MediaPage })),
  PluginsPage: lazy(async () => ({
    default: (await import('../settings/plugins/PluginsPage')).PluginsPage,
  })),
  WritingStatsPage: lazy(async () => ({
    default: (await import('../journey/stats/WritingStatsPage')).WritingStatsPage,
  })),
  ActivityPage: lazy(async () => ({
    default: (await import('../library/activity/ActivityPage')).ActivityPage,
  })),
  AboutPage: lazy(async () => ({ default: (await import('../settings/about/AboutPage')).AboutPage })),
  HelpPage: lazy(async () => ({ default: (await import('../settings/help/HelpPage')).HelpPage })),
  GeneratedTitlePagePanel: lazy(async () => ({
    default: (await import('../books/titlePage/GeneratedTitlePagePanel')).GeneratedTitlePagePanel,
  })),
  PartEditorPanel: lazy(async () => ({
    default: (await import('../books/parts/PartEditorPanel')).PartEditorPanel,
  })),
  EditorPanel: lazy(async () => ({ default: (await import('../editor/panel/EditorPanel')).EditorPanel })),
};

export const RightSidebar = lazy<RightSidebarProperties>(async () => ({
  default: (await import('./rail/RightSidebar')).RightSidebar,
}));

export interface DialogProperties {
  /** Waits for `onComplete`, and stays open with its error text when that rejects. */
  OnboardingDialog: { open: boolean; onComplete(input: OnboardingInput): Promise<void> };
  FirstBookReadyDialog: { open: boolean; onCreateChapter(): void; onExplore(): void };
  WhatsNewDialog: {
    open: boolean;
    currentVersion: string;
    releaseNotes: ReleaseNoteEntry[];
    onDismiss(): void;
  };
  AnalyticsConsentPrompt: { eligible: boolean; onPrivacy(): void };
}

export interface RightSidebarProperties
  extends Pick<
      FrameState,
      | 'characterConnectionScope'
      | 'noteOpenRequest'
      | 'previewRefreshPending'
      | 'focusedCommentId'
      | 'commentsRefreshKey'
    >,
    Pick<
      SessionCallbacks,
      | 'onDocumentsChanged'
      | 'onDocumentDeleted'
      | 'onDocumentSaved'
      | 'onApplyAIRevision'
      | 'onInsertAIText'
      | 'onApplyChapterMetadata'
      | 'onReplaceSelection'
      | 'onDismissRewrite'
      | 'onAnalyzeStyle'
      | 'onSelectDocument'
    > {
  quickView: EntityReference | null;
  /** The open editor's text of the selected document; empty while it has none. */
  editorPlainText: string;
  activeSection: SectionId;
  showAiAssistant: boolean;
  showWritingAnalysis: boolean;
  showBookPreview: boolean;
  showComments: boolean;
  showNotes: boolean;
  activeTab: EditorRailMode;
  /** The workspace. */
  databasePath: string | null;
  documents: DocumentRecord[];
  /** The book to preview. */
  manuscriptId: string | null;
  livePreviewContent: FrameState['previewLiveContent'];
  selectedDocument: DocumentRecord | null;
  terms: Terminology;
  project: ProjectRecord | null;
  activeBookId: string | null;
  grammarCheckEnabled: boolean;
  styleAnalyzerEnabled: boolean;
  aiEnabled: boolean;
  styleProfile: StyleProfileRecord | null;
  rewriteState: RewriteState | null;
  authorName: string | null;
  titlePageMode: TitlePageMode;
  onQuickViewBack(): void;
  onQuickViewFullPage(): void;
  onActiveTabChange(tab: EditorRailMode): void;
  onFocusComment(commentId: string): void;
  onCommentsChange(): void;
  onCommentDeleted(commentId: string): void;
}

/** The book's pages beside a chapter, section or part. */
export type BookWritingSidebarProperties = Pick<
  SessionState,
  'activeSection' | 'documents' | 'enabledPluginIds' | 'pluginStatus' | 'workspacePreferences'
> &
  Pick<
    SessionCallbacks,
    | 'onNavPreferencesChange'
    | 'onDocumentsChanged'
    | 'onDeleteDocument'
    | 'onSectionChange'
    | 'onSelectDocument'
  > & {
    activeDocument: DocumentRecord;
    terms: Terminology;
    /** The workspace's folder. */
    workspacePath: string | null;
    generatedTitlePageSelected: boolean;
    onSelectGeneratedTitlePage(): void;
  };
