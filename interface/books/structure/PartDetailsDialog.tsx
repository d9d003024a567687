import { useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Dialog } from '../../ui';
import { PartDetailsForm } from '../parts/PartDetailsForm';

interface PartDetailsDialogProps {
  part: DocumentRecord;
  projectId: string;
  manuscriptId: string;
  onSaved: (part: DocumentRecord) => void;
  onClose: () => void;
}

/** A part's details over the book's page. */
export function PartDetailsDialog({ onSaved, onClose, ...part }: PartDetailsDialogProps) {
  const t = useTranslation();
  const [isSaving, setIsSaving] = useState(false);
  // A stray key or a press beside the dialog must not drop what was typed.
  const leave = () => {
    if (!isSaving && window.__lorewickConfirmPartLeave?.() !== false) onClose();
  };
  return (
    <Dialog
      size="form"
      title={t('book.partDetails.heading')}
      closeLabel={t('book.partDetails.cancel')}
      closesOutside
      onClose={leave}
    >
      <PartDetailsForm
        {...part}
        autoFocus
        protectNavigation
        onCancel={onClose}
        onSavingChange={setIsSaving}
        onSaved={(saved) => {
          onSaved(saved);
          onClose();
        }}
      />
    </Dialog>
  );
}
