import { mentionRecordsOf } from '../../editor/mentions/mentionRecords';
import type { ToolProperties } from '../../editor/panel/tools';
import { useStore } from '../../session/observable';
import { LinksPanel } from './LinksPanel';
import styles from './links.module.css';

/** Under a document's text: what it is linked with. */
export function DocumentLinks({ document, panel, text }: ToolProperties) {
  const mentioned = useStore(mentionRecordsOf(text).store, (records) => records.mentioned);
  return (
    <div className={styles.underText}>
      <LinksPanel
        heading="h2"
        compact
        workspaceProjectId={document.projectId}
        entityType="document"
        entityId={document.id}
        documents={panel.documents}
        occasion={`${mentioned}`}
        onNavigate={panel.onLinkNavigate}
      />
    </div>
  );
}
