import type { ToolProperties } from '../../editor/panel/tools';
import { LinksPanel } from './LinksPanel';
import styles from './links.module.css';

export function DocumentLinks({ document, panel }: ToolProperties) {
  return (
    <div className={styles.underText}>
      <LinksPanel
        heading="h2"
        compact
        workspaceProjectId={document.projectId}
        entityType="document"
        entityId={document.id}
        documents={panel.documents}
        onNavigate={panel.onLinkNavigate}
      />
    </div>
  );
}
