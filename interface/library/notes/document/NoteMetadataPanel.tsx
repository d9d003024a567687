import type { ToolProperties } from '../../../editor/panel/tools';
import { TagAssignmentField } from '../../../storybible/tags';
import styles from './NoteMetadataPanel.module.css';

/** Under the text of a note or a research document: what else is known about it. */
export const NoteMetadataPanel = ({ document: { projectId, id } }: ToolProperties) => (
  <div className={styles.panel}>
    <TagAssignmentField owner={{ projectId, entityType: 'document', entityId: id }} />
  </div>
);
