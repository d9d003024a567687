/** The panels of the right sidebar ("rail"). */
import { type ComponentType, lazy } from 'react';
import type { AIAssistantMode } from '../../ai/assistant/requestContext';
import type { EditorRailMode } from '../../editor/viewPreferences';
import type { SectionId } from '../../session/store';
import type { RightSidebarProperties } from './RightSidebar';

const AIAssistantPanel = lazy(async () => ({
  default: (await import('../../ai/assistant/AssistantPanel')).AIAssistantPanel,
}));

/** In "editor" mode the assistant knows the text beside it, in "stats-journey" mode the author's progress. */
const assistantModes: Partial<Record<SectionId, AIAssistantMode>> = {
  editor: 'editor',
  project: 'editor',
  'writing-stats': 'stats-journey',
};

const CommentsPanel = lazy(async () => ({
  default: (await import('../../editor/comments/CommentsPanel')).CommentsPanel,
}));

const ChapterNotesPanel = lazy(async () => ({
  default: (await import('../../library/notes/ChapterNotesPanel')).ChapterNotesPanel,
}));

const WritingAnalysisPanel = lazy(async () => ({
  default: (await import('../../ai/analysis/WritingAnalysisPanel')).WritingAnalysisPanel,
}));

const BookPreviewPanel = lazy(async () => ({
  default: (await import('../../preview/BookPreviewPanel')).BookPreviewPanel,
}));

export const railPanels: Record<EditorRailMode, ComponentType<RightSidebarProperties>> = {
  assistant: ({ activeSection, selectedDocument, ...rail }) => (
    <AIAssistantPanel
      {...rail}
      mode={assistantModes[activeSection] ?? 'home'}
      document={
        // On a book's page, the document is the book itself.
        activeSection === 'project'
          ? (rail.documents.find(({ id }) => id === rail.activeBookId) ?? null)
          : selectedDocument
      }
    />
  ),
  analysis: ({ project, activeBookId, selectedDocument, activeSection, ...rail }) => (
    <WritingAnalysisPanel
      // Remounts the panel for another text, which removes the results for the previous one.
      key={[project?.id, activeBookId, selectedDocument?.id].join()}
      documents={rail.documents}
      projectId={project?.id ?? null}
      bookId={activeBookId}
      documentId={selectedDocument?.id ?? null}
      editorPlainText={rail.editorPlainText}
      styleAnalyzerEnabled={rail.styleAnalyzerEnabled}
      grammarCheckEnabled={rail.grammarCheckEnabled}
      showPacing={activeSection === 'editor' || activeSection === 'project'}
      styleProfile={rail.styleProfile}
      onAnalyzeStyle={rail.onAnalyzeStyle}
    />
  ),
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
  notes: ({ characterConnectionScope: scope, project, ...rail }) => (
    <ChapterNotesPanel
      chapter={scope ? null : rail.selectedDocument}
      bookId={scope ? scope.manuscriptId : rail.activeBookId}
      connectionScope={scope && project && { ...scope, projectId: project.id }}
      openRequest={rail.noteOpenRequest}
      databasePath={rail.databasePath}
      documents={rail.documents}
      onDocumentsChanged={rail.onDocumentsChanged}
      onDocumentDeleted={rail.onDocumentDeleted}
      onDocumentSaved={rail.onDocumentSaved}
    />
  ),
};
