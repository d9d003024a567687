import type { WorkspaceDocumentsPageProperties } from '../../shell/pages/pageProperties';
import page from '../../shell/pages/pages.module.css';
import { PageHead } from '../../ui';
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
