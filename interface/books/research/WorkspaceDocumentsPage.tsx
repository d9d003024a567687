import type { LucideIcon } from 'lucide-react';
import type { DocumentRecord } from '../../../shared/records';
import type { Gets } from '../../session/pageProperties';
import { PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { DocumentsTab } from './DocumentsTab';

interface WorkspaceDocumentsPageProperties
  extends Gets<'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument'> {
  icon: LucideIcon;
  eyebrow: string;
  title: string;
  subtitle: string;
  documentType: 'research';
  projectId: string;
  documents: DocumentRecord[];
  selectedDocumentId: string | null;
}

export function WorkspaceDocumentsPage({
  icon,
  eyebrow,
  title,
  subtitle,
  ...documents
}: WorkspaceDocumentsPageProperties) {
  return (
    <div className={page.content}>
      <DocumentsTab
        {...documents}
        drawHead={(newResearch) => (
          <PageHead icon={icon} eyebrow={eyebrow} title={title} line={subtitle}>
            {newResearch}
          </PageHead>
        )}
      />
    </div>
  );
}
