import { isPostStyleDocument } from '../../../shared/books/classification';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentType, Terminology } from '../../../shared/records';
import {
  EDITOR_RAIL_MODES,
  type EditorRailMode,
  type EditorRailPreferences,
  resolveEditorRailTab,
} from '../../editor/viewPreferences';
import { type SectionId, type SessionState, selectedDocument } from '../../session/store';
import { getResponsiveSidebarWidths, type SidebarLayout } from '../sidebar/layout';
import type { FrameState } from './frameStore';

/** The session's state that decides what is visible. Typing doesn't change it, so that the frame isn't rerendered. */
interface SessionFacts {
  activeSection: SectionId;
  hasProject: boolean;
  activeBookId: string | null;
  documentType: DocumentType | null;
  /** Whether the open document is a blog post or a newsletter issue, not a page of a book. */
  isPost: boolean;
  enabledPluginIds: string[];
}

export function readSessionFacts(state: SessionState, terms: Terminology): SessionFacts {
  const document = selectedDocument(state);
  const { project, documents } = state;
  return {
    activeSection: state.activeSection,
    hasProject: project !== null,
    activeBookId: state.activeBookId,
    documentType: document?.type ?? null,
    isPost: isPostStyleDocument(document, { projectType: project?.projectType, terms, documents }),
    enabledPluginIds: state.enabledPluginIds,
  };
}

export interface FrameFacts extends SessionFacts {
  frame: Pick<
    FrameState,
    | 'editorFocusMode'
    | 'graphRailOpen'
    | 'rightSidebarTab'
    | 'quickView'
    | 'noteOpenRequest'
    | 'characterConnectionScope'
  >;
  railPreferences: EditorRailPreferences;
  layout: SidebarLayout;
  viewportWidth: number;
}

export interface FrameVisibility {
  /** Whether the page has the assistant, even if the author has hidden its tab; the same for `hasAnalysis`. */
  hasAssistant: boolean;
  hasAnalysis: boolean;
  /** The tabs of the right sidebar, in their order. */
  railTabs: EditorRailMode[];
  /** The tab to show: the one that the author selected, if it is offered. */
  railTab: EditorRailMode;
  previewTabActive: boolean;
  /** Focus mode: only the editor is shown. */
  immersiveEditor: boolean;
  leftSidebarShown: boolean;
  rightSidebarAvailable: boolean;
  rightSidebarCollapsed: boolean;
  rightSidebarShown: boolean;
  widths: { left: number; right: number };
}

const WITHOUT_ASSISTANT: SectionId[] = [
  'tags',
  'reference-library',
  'settings',
  'plugins',
  'about',
  'help',
  'activity',
  'newsletter-issues',
];

/** The book of the open document, or the active one. */
export function previewBookId(state: SessionState): string | null {
  const document = selectedDocument(state);
  return (document && resolveManuscriptId(document, state.documents)) ?? state.activeBookId;
}

export function frameVisibility(facts: FrameFacts): FrameVisibility {
  const { activeSection, frame, layout, viewportWidth } = facts;
  const inEditor = activeSection === 'editor';
  const immersiveEditor = frame.editorFocusMode && inEditor;

  const { hasAssistant, hasAnalysis, offered } = offeredPanels(facts);
  const railTabs = EDITOR_RAIL_MODES.filter((mode) => offered[mode]);
  const railTab = resolveEditorRailTab(frame.rightSidebarTab, railTabs) ?? frame.rightSidebarTab;

  const rightSidebarAvailable = railTabs.length > 0 && !immersiveEditor;
  // The graph page always opens at full width, whatever is stored.
  const rightSidebarCollapsed = activeSection === 'graph' ? !frame.graphRailOpen : layout.rightCollapsed;
  const noteShown = frame.noteOpenRequest !== null && (inEditor || frame.characterConnectionScope !== null);
  const rightSidebarShown =
    frame.quickView !== null || noteShown || (rightSidebarAvailable && !rightSidebarCollapsed);
  const leftSidebarShown = !immersiveEditor && !layout.leftCollapsed;

  return {
    hasAssistant,
    hasAnalysis,
    railTabs,
    railTab,
    previewTabActive: inEditor && railTab === 'preview' && offered.preview,
    immersiveEditor,
    leftSidebarShown,
    rightSidebarAvailable,
    rightSidebarCollapsed,
    rightSidebarShown,
    widths: getResponsiveSidebarWidths({
      viewportWidth,
      leftWidth: layout.left,
      rightWidth: layout.right,
      showLeft: leftSidebarShown,
      showRight: rightSidebarShown,
    }),
  };
}

function offeredPanels(facts: FrameFacts) {
  const { activeSection, activeBookId, documentType: type, enabledPluginIds, frame } = facts;
  const isOn = (id: string) => enabledPluginIds.includes(id);
  const inEditor = activeSection === 'editor';
  /** The author can hide tabs, but only beside the editor. */
  const wanted = (mode: EditorRailMode) => !inEditor || facts.railPreferences[mode];

  const hasPanels =
    ['home', 'editor', 'writing-stats'].includes(activeSection) ||
    (facts.hasProject && !WITHOUT_ASSISTANT.includes(activeSection));
  const hasAssistant = hasPanels && (isOn('ollama-assistant') || isOn('manuscript-analysis'));
  const hasAnalysis = hasPanels && (isOn('style-analyzer') || isOn('grammar-check') || inEditor);
  const hasPreview =
    (inEditor || activeSection === 'project') &&
    activeBookId !== null &&
    type !== 'note' &&
    type !== 'research';
  const hasComments = inEditor && (type === 'chapter' || type === 'scene' || type === 'article');
  const isConnectionNote = frame.characterConnectionScope !== null && frame.noteOpenRequest !== null;
  const isOutsideFocusMode = !frame.editorFocusMode;

  const offered: Record<EditorRailMode, boolean> = {
    assistant: hasAssistant && wanted('assistant'),
    analysis: hasAnalysis && wanted('analysis'),
    preview: hasPreview && isOutsideFocusMode && !facts.isPost && wanted('preview'),
    // For posts too: their comments can be read nowhere else.
    comments: hasComments && isOutsideFocusMode && wanted('comments'),
    notes:
      (isConnectionNote && activeSection === 'characters') ||
      (inEditor &&
        (facts.railPreferences.notes || frame.noteOpenRequest !== null) &&
        (type === 'chapter' || type === 'scene')),
  };
  return { hasAssistant, hasAnalysis, offered };
}
