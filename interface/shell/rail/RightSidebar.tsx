import { Bot, Eye, type LucideIcon, MessageSquare, NotebookPen, PenLine } from 'lucide-react';
import { Suspense } from 'react';
import type { DocumentRecord, ProjectRecord, StyleProfileRecord, Terminology } from '../../../shared/records';
import { EDITOR_RAIL_MODES, type EditorRailMode, resolveEditorRailTab } from '../../editor/viewPreferences';
import { useTranslation } from '../../i18n';
import type { SessionCallbacks, TitlePageMode } from '../../session/pageProperties';
import type { RewriteState, SectionId } from '../../session/store';
import { classes, Tabs } from '../../ui';
import type { EntityReference, FrameState } from '../frame/frameStore';
import { PageBoundary } from '../pages/PageBoundary';
import { EntityQuickView } from './EntityQuickView';
import styles from './RightSidebar.module.css';
import { railPanels } from './railPanels';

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
  /** The selected document's text as it is in the editor; empty until the editor has loaded it. */
  editorPlainText: string;
  activeSection: SectionId;
  showAiAssistant: boolean;
  showWritingAnalysis: boolean;
  showBookPreview: boolean;
  showComments: boolean;
  showNotes: boolean;
  activeTab: EditorRailMode;
  /** Identifies the workspace. */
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

const MODES: Record<
  EditorRailMode,
  { label: string; icon: LucideIcon; shown: keyof RightSidebarProperties }
> = {
  assistant: { label: 'assistant', icon: Bot, shown: 'showAiAssistant' },
  analysis: { label: 'writingAnalysis', icon: PenLine, shown: 'showWritingAnalysis' },
  preview: { label: 'preview', icon: Eye, shown: 'showBookPreview' },
  comments: { label: 'comments', icon: MessageSquare, shown: 'showComments' },
  notes: { label: 'notes', icon: NotebookPen, shown: 'showNotes' },
};

/** With so many tabs, a narrow sidebar shows only their icons. */
const MANY_TABS = 4;

/** The sidebar at the right of a page: tabs with a panel each, or the quick view of a story record. */
export function RightSidebar(rail: RightSidebarProperties) {
  const t = useTranslation();
  const { project, characterConnectionScope: scope, activeBookId, activeTab, onActiveTabChange } = rail;
  const modes = EDITOR_RAIL_MODES.filter((mode) => rail[MODES[mode].shown]);
  const mode = resolveEditorRailTab(activeTab, modes);
  const Panel = mode && railPanels[mode];
  const quickView = project && (activeBookId || scope) ? rail.quickView : null;
  const hasTabs = modes.length > (quickView ? 0 : 1);

  return (
    <div className={styles.rail}>
      {hasTabs && (
        <div className={styles.modes}>
          <span className="caps" aria-hidden="true">
            {t('ai.rightSidebar.modes')}
          </span>
          <Tabs
            fill
            tooltips
            label={t('ai.rightSidebar.modes')}
            ids={{ tab: 'right-rail-mode', panel: 'right-rail-panel' }}
            value={quickView ? null : mode}
            onChange={onActiveTabChange}
            tabs={modes.map((value) => ({
              value,
              label: t(`ai.rightSidebar.${MODES[value].label}`),
              icon: MODES[value].icon,
            }))}
            className={classes(styles.tabs, modes.length >= MANY_TABS && styles.many)}
          />
        </div>
      )}
      {quickView && project ? (
        <EntityQuickView
          entityRef={quickView}
          projectId={project.id}
          manuscriptId={scope ? scope.manuscriptId : activeBookId}
          connectionCharacterId={scope?.characterId}
          documents={rail.documents}
          onBack={rail.onQuickViewBack}
          onOpenFullPage={rail.onQuickViewFullPage}
        />
      ) : (
        Panel && (
          <div
            role="tabpanel"
            id={`right-rail-panel-${mode}`}
            aria-labelledby={hasTabs ? `right-rail-mode-${mode}` : undefined}
            aria-label={hasTabs ? undefined : t(`ai.rightSidebar.${MODES[mode].label}`)}
            className={classes(styles.panel, mode === 'preview' && styles.fixed)}
          >
            <PageBoundary key={mode}>
              <Suspense>
                <Panel {...rail} />
              </Suspense>
            </PageBoundary>
          </div>
        )
      )}
    </div>
  );
}
