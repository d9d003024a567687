import type { ToolProperties } from '../../editor/panel/tools';
import { LinksPanel } from './LinksPanel';
import styles from './links.module.css';

/** Under a document's text: what it is linked with. */
export const DocumentLinks = ({ document, panel }: ToolProperties) => (
  <div className={styles.underText}>
    <LinksPanel
      compact
      workspaceProjectId={document.projectId}
      entityType="document"
      entityId={document.id}
      documents={panel.documents}
      onNavigate={panel.onLinkNavigate}
    />
  </div>
);
