import { useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { FormState } from '../../session/unsavedWork';
import { Dialog } from '../../ui';
import { PartDetailsForm } from '../parts/PartDetailsForm';

interface PartDetailsDialogProps {
  part: DocumentRecord;
  projectId: string;
  manuscriptId: string;
  onSaved: (part: DocumentRecord) => void;
  onClose: () => void;
}

export function PartDetailsDialog({ onSaved, onClose, ...part }: PartDetailsDialogProps) {
  const t = useTranslation();
  const [form, setForm] = useState<FormState>({ isUnsaved: false });
  return (
    <Dialog
      size="form"
      title={t('book.partDetails.heading')}
      closeLabel={t('book.partDetails.cancel')}
      closesOutside
      form={form}
      onClose={onClose}
    >
      <PartDetailsForm
        {...part}
        autoFocus
        onCancel={onClose}
        onStateChange={setForm}
        onSaved={(saved) => {
          onSaved(saved);
          onClose();
        }}
      />
    </Dialog>
  );
}
