import { type FormEvent, useEffect, useMemo, useState } from 'react';
import { getPartPresentation } from '../../../shared/books/bookStructure';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { askToDiscard } from '../../session/questions';
import { type FormState, useUnsavedForm } from '../../session/unsavedWork';
import { Button, Checkbox, StatusCallout, TextArea, TextField } from '../../ui';
import styles from './PartDetailsForm.module.css';
import { partDescriptionFromHtml } from './partDescription';

interface PartDetails {
  label: string;
  title: string;
  description: string;
  includeDescription: boolean;
}

/** Parts of earlier versions have only a label and a text. The form offers that text as a description to print. */
function readDetails(part: DocumentRecord): PartDetails {
  const { label, title, structured, includeDescription } = getPartPresentation(part);
  return {
    label,
    title: title ?? '',
    description: partDescriptionFromHtml(part.content),
    includeDescription: !structured || includeDescription,
  };
}

const sameDetails = (left: PartDetails, right: PartDetails) =>
  (Object.keys(left) as (keyof PartDetails)[]).every((name) => left[name] === right[name]);

interface PartDetailsFormProps {
  part: DocumentRecord;
  projectId: string;
  manuscriptId: string;
  onSaved(part: DocumentRecord): void;
  /** Called by "Cancel". Without it, "Cancel" resets the form to the stored details. */
  onCancel?(): void;
  /** Tells the dialog around the form whether it has unsaved changes, and whether they are being saved. */
  onStateChange?(state: FormState): void;
  /** Focuses the title, because the label is already filled in. */
  autoFocus?: boolean;
}

export function PartDetailsForm({
  part,
  projectId,
  manuscriptId,
  onSaved,
  onCancel,
  onStateChange,
  autoFocus = false,
}: PartDetailsFormProps) {
  const t = useTranslation();
  const text = (key: string) => t(`book.partDetails.${key}`);
  const stored = useMemo(() => readDetails(part), [part]);
  const [typed, setTyped] = useState<PartDetails | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState('');
  const details = typed ?? stored;
  const change = (changed: Partial<PartDetails>) => setTyped({ ...details, ...changed });
  const isChanged = !sameDetails(details, stored);
  // A dialog closes after the save, and with it would go what was typed meanwhile.
  const readOnly = isSaving && onCancel !== undefined;
  const { isUnsaved } = useUnsavedForm({
    saving: isSaving,
    isUnsaved: () => isChanged || isSaving,
    mayLeave: (resume) =>
      !isSaving && (!isChanged || askToDiscard(text('discardConfirmation'), () => setTyped(null), resume)),
    sayUnsaved: () => setError(text('saveBeforeClosing')),
  });
  useEffect(() => onStateChange?.({ isUnsaved, isSaving }), [isUnsaved, isSaving, onStateChange]);

  async function save() {
    if (isSaving) return;
    if (!details.label.trim()) return setError(text('labelRequired'));
    setIsSaving(true);
    setError('');
    try {
      // Sent only if it was edited: as plain text, it lacks the formatting and images that an import may have stored.
      const description = details.description === stored.description ? undefined : details.description;
      const input = { projectId, manuscriptId, partId: part.id, ...details, description };
      const { document } = await window.lorewick.documents.savePartDetails(input);
      onSaved(document);
      // Text typed during the save isn't stored yet, so it stays in the form.
      setTyped((now) => (now === typed ? null : now));
    } catch {
      setError(text('saveFailed'));
    }
    setIsSaving(false);
  }

  function cancel() {
    if (onCancel) return onCancel();
    setTyped(null);
    setError('');
  }

  return (
    <form
      className={styles.form}
      onSubmit={(event: FormEvent) => {
        event.preventDefault();
        void save();
      }}
    >
      <TextField
        label={text('label')}
        maxLength={300}
        readOnly={readOnly}
        value={details.label}
        onChange={(label) => change({ label })}
      />
      <TextField
        autoFocus={autoFocus}
        label={text('title')}
        maxLength={300}
        readOnly={readOnly}
        value={details.title}
        onChange={(title) => change({ title })}
      />
      <TextArea
        label={text('description')}
        rows={7}
        maxLength={100_000}
        readOnly={readOnly}
        value={details.description}
        onChange={(description) => change({ description })}
      />
      <Checkbox
        label={text('includeDescription')}
        checked={details.includeDescription}
        onChange={(includeDescription) => change({ includeDescription })}
      />
      {error && (
        <StatusCallout variant="error" compact>
          {error}
        </StatusCallout>
      )}
      <footer>
        <Button tone="plain" size="large" disabled={isSaving} onClick={cancel}>
          {text('cancel')}
        </Button>
        <Button type="submit" tone="accent" size="large" busy={isSaving}>
          {text(isSaving ? 'saving' : 'save')}
        </Button>
      </footer>
    </form>
  );
}
