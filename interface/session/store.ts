import { documentIndex } from '../../shared/books/documentBooks';
import type {
  DocumentRecord,
  ImportProgress,
  ProjectRecord,
  StyleProfileRecord,
  WorkspacePreferences,
} from '../../shared/records';
import type { NavFrame } from './navigation/frames';
import { createStore, type Store } from './observable';

/** An answer that arrives after the author went elsewhere is recognised by it, and dropped. */
export interface AIRequestOrigin {
  projectId: string | null;
  manuscriptId: string | null;
  documentId: string | null;
}

/** A section's id: one page of the main region. Any other id shows the dashboard. */
export type SectionId =
  | 'home'
  | 'settings'
  | 'project'
  | 'editor'
  | 'manuscripts'
  | 'blog-posts'
  | 'newsletter-issues'
  | 'library'
  | 'tags'
  | 'reference-library'
  | 'items'
  | 'graph'
  | 'worldbuilding'
  | 'authors'
  | 'characters'
  | 'research'
  | 'notes'
  | 'timeline'
  | 'media'
  | 'plugins'
  | 'writing-stats'
  | 'activity'
  | 'about'
  | 'help';

/** A record that the next page opens, or that the graph centres on. */
export interface EntityFocus {
  type: string;
  id: string;
  characterTab?: string;
}

export interface TextSelection {
  from: number;
  to: number;
}

/** A text on its way from the assistant into the editor. */
export interface PendingInsertion {
  documentId: string;
  text: string;
  nonce: number;
  /** These three only when a rewritten selection is put in its place. */
  selection?: TextSelection;
  kind?: 'rewrite';
  expectedText?: string;
}

export interface PendingChapterMetadata {
  documentId: string;
  title: string;
  subtitle: string;
  nonce: number;
}

export interface RewriteState {
  documentId: string;
  originalText: string;
  rewrittenText: string;
  origin: AIRequestOrigin;
  isLoading: boolean;
  selection: TextSelection | null;
  replacementPending?: boolean;
  replacementError?: 'stale';
}

/** One version's notes in the "What's new" dialog; lists and Markdown by language. */
export interface ReleaseNoteEntry {
  version: string;
  date: string;
  highlights: Record<'en' | 'el', string[]>;
  markdown?: Record<'en' | 'el', string>;
}

export interface SessionState {
  activeSection: SectionId;
  /** Rises when the open section is asked for again: its page then begins anew. */
  sectionVisits: number;
  project: ProjectRecord | null;
  projects: ProjectRecord[];
  /** The active project's documents, in the host's order. Replaced, never edited. */
  documents: DocumentRecord[];
  selectedDocumentId: string | null;
  /** A book, not a project: the selected document of type "manuscript". */
  activeBookId: string | null;
  /** The open workspace's database file; null until the first snapshot. */
  databasePath: string | null;
  /** The folder around it. */
  workspacePath: string | null;
  workspacePreferences: WorkspacePreferences;
  styleProfile: StyleProfileRecord | null;
  enabledPluginIds: string[];
  pluginStatus: 'loading' | 'ready' | 'error';
  pendingInsertion: PendingInsertion | null;
  pendingChapterMetadata: PendingChapterMetadata | null;
  rewriteState: RewriteState | null;
  /** While it is set, the recovery page takes the place of the whole interface. */
  workspaceError: string | null;
  entityFocus: EntityFocus | null;
  graphFocus: EntityFocus | null;
  /** A catalogue key: the notice follows the language. */
  navigationNotice: string | null;
  /** The open tab of each book's page; keys from `bookTabKey`. */
  bookTabs: Record<string, string>;
  navStack: NavFrame[];
  forwardNavStack: NavFrame[];
  selectedTagId: string | null;
  authorFocusId: string | null;
  showOnboarding: boolean;
  showCreateFirstBook: boolean;
  firstBookReadyManuscriptId: string | null;
  showWhatsNew: boolean;
  whatsNewReleaseNotes: ReleaseNoteEntry[];
  appVersion: string | null;
  /** The first load has ended, well or badly. */
  workspaceReady: boolean;
  workspaceRefreshing: boolean;
  /** While files are being imported; of none as long as the author chooses them. */
  importProgress: ImportProgress | null;
}

export type SessionStore = Store<SessionState>;

export const EMPTY_WORKSPACE_PREFERENCES: WorkspacePreferences = {
  navLayout: null,
  navOrderMode: null,
  navExpandedKeys: [],
  theme: null,
  locale: null,
};

export const initialSessionState: SessionState = {
  activeSection: 'home',
  sectionVisits: 0,
  project: null,
  projects: [],
  documents: [],
  selectedDocumentId: null,
  activeBookId: null,
  databasePath: null,
  workspacePath: null,
  workspacePreferences: EMPTY_WORKSPACE_PREFERENCES,
  styleProfile: null,
  enabledPluginIds: [],
  pluginStatus: 'loading',
  pendingInsertion: null,
  pendingChapterMetadata: null,
  rewriteState: null,
  workspaceError: null,
  entityFocus: null,
  graphFocus: null,
  navigationNotice: null,
  bookTabs: {},
  navStack: [],
  forwardNavStack: [],
  selectedTagId: null,
  authorFocusId: null,
  showOnboarding: false,
  showCreateFirstBook: false,
  firstBookReadyManuscriptId: null,
  showWhatsNew: false,
  whatsNewReleaseNotes: [],
  appVersion: null,
  workspaceReady: false,
  workspaceRefreshing: false,
  importProgress: null,
};

export const createSessionStore = (state: Partial<SessionState> = {}): SessionStore =>
  createStore({ ...initialSessionState, ...state });

export const bookTabKey = (databasePath: string | null, bookId: string | null): string =>
  JSON.stringify([databasePath, bookId]);

export const currentBookTab = (state: SessionState): string =>
  state.bookTabs[bookTabKey(state.databasePath, state.activeBookId)] ?? 'structure';

export const findDocument = (state: SessionState, id: string | null): DocumentRecord | null =>
  id === null ? null : (documentIndex(state.documents)(id) ?? null);

export const selectedDocument = (state: SessionState): DocumentRecord | null =>
  findDocument(state, state.selectedDocumentId);
