import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import {
  EDITOR_RAIL_PREFERENCES_CHANGED_EVENT,
  readEditorRailPreferences,
} from '../../editor/viewPreferences';
import { trackFeatureOpened } from '../../session/featureReports';
import { useStore } from '../../session/observable';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import type { FrameStore } from './frameStore';
import { type FrameVisibility, frameVisibility, readSessionFacts } from './visibility';

const onResize = (redraw: () => void) => {
  window.addEventListener('resize', redraw);
  return () => window.removeEventListener('resize', redraw);
};

export function useRailPreferences() {
  const [preferences, setPreferences] = useState(readEditorRailPreferences);
  useEffect(() => {
    const read = () => setPreferences(readEditorRailPreferences());
    window.addEventListener(EDITOR_RAIL_PREFERENCES_CHANGED_EVENT, read);
    return () => window.removeEventListener(EDITOR_RAIL_PREFERENCES_CHANGED_EVENT, read);
  }, []);
  return preferences;
}

/** Which sidebars, tabs and panels are visible now. */
export function useFrameView(): FrameVisibility {
  const { ctx, frame, feed, layout } = useSession();
  const terms = useTerms();
  const state = useSessionState((session) => readSessionFacts(session, terms));
  const view = frameVisibility({
    ...state,
    frame: useFrameState((shown) => ({
      editorFocusMode: shown.editorFocusMode,
      graphRailOpen: shown.graphRailOpen,
      rightSidebarTab: shown.rightSidebarTab,
      quickView: shown.quickView,
      noteOpenRequest: shown.noteOpenRequest,
      characterConnectionScope: shown.characterConnectionScope,
    })),
    railPreferences: useRailPreferences(),
    layout: useStore(layout.store, (widths) => widths),
    viewportWidth: useSyncExternalStore(onResize, () => window.innerWidth),
  });

  useEffect(() => feed.previewShown(view.previewTabActive), [feed, view.previewTabActive]);

  useSelectNewPanel(frame, view);

  // Usage statistics, sent only with the author's consent: whether the preview and the analysis are used.
  const railTab = state.activeSection === 'editor' && view.rightSidebarShown ? view.railTab : null;
  useEffect(() => {
    if (railTab === 'preview') trackFeatureOpened(ctx.bridge, 'preview');
    if (railTab === 'analysis') trackFeatureOpened(ctx.bridge, 'review');
  }, [ctx, railTab]);
  return view;
}

/** Selects the assistant or the analysis when it becomes available, e.g. on another page. */
function useSelectNewPanel(frame: FrameStore, { hasAssistant, hasAnalysis }: FrameVisibility): void {
  const before = useRef({ hasAssistant, hasAnalysis });
  useEffect(() => {
    const had = before.current;
    before.current = { hasAssistant, hasAnalysis };
    if (hasAssistant && !had.hasAssistant) frame.setState({ rightSidebarTab: 'assistant' });
    else if (hasAnalysis && !had.hasAnalysis && !hasAssistant)
      frame.setState({ rightSidebarTab: 'analysis' });
  }, [frame, hasAssistant, hasAnalysis]);
}
