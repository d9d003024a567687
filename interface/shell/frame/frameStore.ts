/** What belongs to the frame itself. Made anew with every workspace. */
import type { EditorRailMode } from '../../editor/viewPreferences';
import { createStore, type Store } from '../../session/observable';
import type { TitlePageMode } from '../../session/pageProperties';
import type { Navigation } from '../sidebar/MainNavList';

export interface EntityReference {
  type: string;
  id: string;
}

/** A story record shown in the rail, with the way back to before the first of several. */
interface QuickView {
  ref: EntityReference;
  returnTab: EditorRailMode;
  /** What had the focus. */
  returnFocus: Element | null;
}

export type WorldbuildingTab = 'locations' | 'organizations' | 'secrets';

export interface FrameState {
  /** The list of sections, once the author has changed it. */
  navigation: Navigation | null;
  /** As the editor last reported it. */
  editorFocusMode: boolean;
  /** The rail was opened by hand during this visit of the graph. */
  graphRailOpen: boolean;
  /** The tab the author chose. `frameVisibility` tells which one is shown. */
  rightSidebarTab: EditorRailMode;
  /** The open editor's text, at most 250 ms old. For a moment after a move it is the text of the document before. */
  editorPlainText: { documentId: string | null; text: string };
  /** The open editor's unsaved HTML, for the live preview. */
  previewLiveContent: { documentId: string; content: string } | null;
  previewRefreshPending: boolean;

  worldbuildingTab: WorldbuildingTab;
  /** The book from whose page the author came to its story records; they stay scoped to it while it is active. */
  storyCollectionBookId: string | null;
  generatedTitlePageSelected: boolean;
  titlePagePrintMode: TitlePageMode;
  manuscriptAuthorName: string | null;

  quickView: QuickView | null;
  /** `sequence` makes asking for the same note again a new request. */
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
