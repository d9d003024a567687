/** The state of the frame around the page: sidebars, tabs, requests between them. Each workspace has its own. */
import type { EditorRailMode } from '../../editor/viewPreferences';
import { createStore, type Store } from '../../session/observable';
import type { TitlePageMode } from '../../session/pageProperties';
import type { Navigation } from '../sidebar/MainNavList';

export interface EntityReference {
  type: string;
  id: string;
}

/** A story record shown in the right sidebar, and the state to restore when it is closed. */
interface QuickView {
  ref: EntityReference;
  returnTab: EditorRailMode;
  /** The element that had the focus before the record was shown. */
  returnFocus: Element | null;
}

export type WorldbuildingTab = 'locations' | 'organizations' | 'secrets';

export interface FrameState {
  /** The navigation menu, once the author has changed it; null before. */
  navigation: Navigation | null;
  /** Whether focus mode is on, as last reported by the editor. */
  editorFocusMode: boolean;
  /** Whether the right sidebar is open on the graph page, which always starts without it. */
  graphRailOpen: boolean;
  /** The tab that was selected last. `frameVisibility` decides which one is shown. */
  rightSidebarTab: EditorRailMode;
  /** The editor's text, not updated while the preview is shown. After navigation, it may be the previous document's. */
  editorPlainText: { documentId: string | null; text: string };
  /** The open editor's HTML, for the live preview. */
  previewLiveContent: { documentId: string; content: string } | null;
  previewRefreshPending: boolean;

  worldbuildingTab: WorldbuildingTab;
  /** The book from whose page the author opened story records: while it is active, their lists are filtered by it. */
  storyCollectionBookId: string | null;
  generatedTitlePageSelected: boolean;
  titlePagePrintMode: TitlePageMode;
  manuscriptAuthorName: string | null;

  quickView: QuickView | null;
  /** `sequence` distinguishes repeated requests for the same note. */
  noteOpenRequest: { noteId: string; sequence: number } | null;
  characterConnectionScope: { characterId: string; manuscriptId: string | null } | null;
  referenceFocusId: string | null;
  focusedCommentId: string | null;
  commentFocusNonce: number;
  commentsRefreshKey: number;
  commentComposerOpen: boolean;
  pendingCommentRemovalId: string | null;
}

export type FrameStore = Store<FrameState>;

export const initialFrameState: FrameState = {
  navigation: null,
  editorFocusMode: false,
  graphRailOpen: false,
  rightSidebarTab: 'assistant',
  editorPlainText: { documentId: null, text: '' },
  previewLiveContent: null,
  previewRefreshPending: false,
  worldbuildingTab: 'locations',
  storyCollectionBookId: null,
  generatedTitlePageSelected: false,
  titlePagePrintMode: 'auto',
  manuscriptAuthorName: null,
  quickView: null,
  noteOpenRequest: null,
  characterConnectionScope: null,
  referenceFocusId: null,
  focusedCommentId: null,
  commentFocusNonce: 0,
  commentsRefreshKey: 0,
  commentComposerOpen: false,
  pendingCommentRemovalId: null,
};

export const createFrameStore = (state: Partial<FrameState> = {}): FrameStore =>
  createStore({ ...initialFrameState, ...state });
