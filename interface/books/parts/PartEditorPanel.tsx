import { Layers } from 'lucide-react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { PageHead } from '../../ui';
import { PartDetailsForm } from './PartDetailsForm';
import styles from './PartEditorPanel.module.css';

interface PartEditorPanelProperties extends Gets<'onDocumentsChanged'> {
  part: DocumentRecord;
  projectId: string;
  manuscriptId: string;
}

/** Shown instead of the text editor when a part is selected, because parts have no text of their own. */
export function PartEditorPanel({
  part,
  projectId,
  manuscriptId,
  onDocumentsChanged,
}: PartEditorPanelProperties) {
  const t = useTranslation();
  return (
    <div className={styles.page}>
      <PageHead icon={Layers} eyebrow={part.title} title={t('book.partDetails.heading')} />
      <PartDetailsForm
        key={part.id}
        part={part}
        projectId={projectId}
        manuscriptId={manuscriptId}
        // In a new part, the author types the title first.
        autoFocus={part.createdAt === part.updatedAt}
        onSaved={(saved) => onDocumentsChanged([saved])}
      />
    </div>
  );
}
