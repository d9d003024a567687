import { NotebookPen } from 'lucide-react';
import type { DocumentRecord, ProjectRecord, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import type { SectionId } from '../../session/store';
import { EmptyState, PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { NotesPanel } from './NotesPanel';

interface NotesPageProperties
  extends Gets<'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument' | 'onLinkNavigate'> {
  /** Empty if no project is open. */
  projectId: string;
  project: ProjectRecord | null;
  documents: DocumentRecord[];
  terms: Terminology;
  activeSection: SectionId;
}

/** All notes of the workspace's project. */
export function NotesPage(properties: NotesPageProperties) {
  const { projectId, documents, terms } = properties;
  const t = useTranslation();
  if (!projectId) return <EmptyState icon={NotebookPen}>{t('pages.notes.openWorkspace')}</EmptyState>;
  const count = documents.filter(({ type }) => type === 'note').length;
  return (
    <div className={page.content}>
      <NotesPanel
        {...properties}
        drawHead={(newNote) => (
          <PageHead
            icon={NotebookPen}
            eyebrow={t('pages.notes.eyebrow')}
            title={t('pages.notes.title')}
            line={t('pages.notes.summary', {
              count: count.toLocaleString(getDateLocale()),
              notes: t(count === 1 ? 'common.note' : 'common.notes'),
              manuscripts: terms.manuscripts.toLowerCase(),
              chapters: terms.chapters.toLowerCase(),
            })}
          >
            {newNote}
          </PageHead>
        )}
      />
    </div>
  );
}
