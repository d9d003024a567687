import type { ToolProperties } from '../../../editor/panel/tools';
import { TagAssignmentField } from '../../../storybible/tags';
import styles from './NoteMetadataPanel.module.css';

/** The tags below the text of a note or research document. */
export const NoteMetadataPanel = ({ document: { projectId, id } }: ToolProperties) => (
  <div className={styles.panel}>
    <TagAssignmentField owner={{ projectId, entityType: 'document', entityId: id }} />
  </div>
);
