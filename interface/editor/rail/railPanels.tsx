/** What the rail can show beside a page. A mode without a panel is not offered: to put one in, replace its null. */
import { type ComponentType, lazy } from 'react';
import type { RightSidebarProperties } from '../../shell/views';
import { EDITOR_RAIL_MODES, type EditorRailMode } from '../viewPreferences';

const CommentsPanel = lazy(async () => ({
  default: (await import('../comments/CommentsPanel')).CommentsPanel,
}));

export const railPanels: Record<EditorRailMode, ComponentType<RightSidebarProperties> | null> = {
  assistant: null,
  analysis: null,
  preview: null,
  comments: ({ selectedDocument, commentsRefreshKey, ...rail }) => (
    <CommentsPanel {...rail} documentId={selectedDocument?.id ?? null} refreshKey={commentsRefreshKey} />
  ),
  notes: null,
};

export const builtRailModes = EDITOR_RAIL_MODES.filter((mode) => railPanels[mode]);
