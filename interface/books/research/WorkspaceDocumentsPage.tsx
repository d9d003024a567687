import type { WorkspaceDocumentsPageProperties } from '../../session/pageProperties';
import { PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { DocumentsTab } from './DocumentsTab';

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
