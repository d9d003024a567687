/** What the rail can show beside a page. A mode without a panel is not offered: to put one in, replace its null. */
import { type ComponentType, lazy } from 'react';
import type { RightSidebarProperties } from '../../shell/views';
import { EDITOR_RAIL_MODES, type EditorRailMode } from '../viewPreferences';

const CommentsPanel = lazy(async () => ({
  default: (await import('../comments/CommentsPanel')).CommentsPanel,
}));

const ChapterNotesPanel = lazy(async () => ({
  default: (await import('../../library/notes/ChapterNotesPanel')).ChapterNotesPanel,
}));

const BookPreviewPanel = lazy(async () => ({
  default: (await import('../../preview/BookPreviewPanel')).BookPreviewPanel,
}));

export const railPanels: Record<EditorRailMode, ComponentType<RightSidebarProperties> | null> = {
  assistant: null,
  analysis: null,
  preview: (rail) => (
    <BookPreviewPanel
      documents={rail.documents}
      manuscriptId={rail.manuscriptId}
      selectedDocument={rail.selectedDocument}
      livePreviewContent={rail.livePreviewContent}
      previewRefreshPending={rail.previewRefreshPending}
      terms={rail.terms}
      authorName={rail.authorName}
      titlePageMode={rail.titlePageMode}
    />
  ),
  comments: ({ selectedDocument, commentsRefreshKey, ...rail }) => (
    <CommentsPanel {...rail} documentId={selectedDocument?.id ?? null} refreshKey={commentsRefreshKey} />
  ),
  notes: ({ selectedDocument, activeBookId, characterConnectionScope: scope, project, ...rail }) => (
    <ChapterNotesPanel
      {...rail}
      chapter={scope ? null : selectedDocument}
      bookId={scope ? scope.manuscriptId : activeBookId}
      connectionScope={scope && project && { ...scope, projectId: project.id }}
      openRequest={rail.noteOpenRequest}
    />
  ),
};

export const builtRailModes = EDITOR_RAIL_MODES.filter((mode) => railPanels[mode]);
