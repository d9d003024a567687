/*
 * Draws a manuscript import as two steps in one dialog: first the buttons that choose a format,
 * then, once `useManuscriptImport` returns a preview, the summary, the detected structure and the
 * choice of mode. The hook owns the preview, mode, busy state and error, while the components here
 * only draw them and pass clicks back. A successful confirmation hands the documents to the parent
 * and closes the dialog. A failed one clears the preview, so the format buttons return with the
 * error below them.
 */
import { FileCode, FileText, Upload } from 'lucide-react';
import type { DocumentRecord, ManuscriptImportPreview } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { Button, CardButton, classes, Dialog, StatusCallout, tooltip, Waiting } from '../../ui';
import styles from './ImportManuscriptDialog.module.css';
import { type ImportMode, useManuscriptImport } from './useManuscriptImport';

interface ImportManuscriptDialogProperties {
  open: boolean;
  onClose(): void;
  projectId: string;
  manuscriptId: string;
  onDocumentsChanged(documents: DocumentRecord[]): void;
}

/** Imports a manuscript into a book, after a preview of its chapters. Each opening starts with a new state. */
export const ImportManuscriptDialog = ({ open, ...properties }: ImportManuscriptDialogProperties) =>
  open && <OpenDialog key={properties.manuscriptId} {...properties} />;

/**
 * Mounted only while the dialog is open: unmounting runs the hook's cleanup, which cancels an
 * analysis that wasn't imported. The `key` on the manuscript id remounts it for another book, so
 * that a preview can't be confirmed into a book it wasn't made for.
 */
function OpenDialog({
  onClose,
  projectId,
  manuscriptId,
  onDocumentsChanged,
}: Omit<ImportManuscriptDialogProperties, 'open'>) {
  const t = useTranslation();
  const text = (key: string) => t(`book.manuscriptImport.${key}`);
  const { preview, mode, setMode, busy, error, analyze, confirm } = useManuscriptImport(
    { projectId, manuscriptId },
    {
      // The hook has already forgotten the analysis id when it calls this, so the unmount that
      // follows `onClose` doesn't cancel an analysis that was just imported.
      onImported(documents) {
        onDocumentsChanged(documents);
        onClose();
      },
    },
  );
  // Whether `preview` is set decides the step, and also the waiting text: the hook keeps the
  // preview until the confirmation has ended, so being busy with a preview means importing, and
  // without one analyzing.
  return (
    <Dialog
      size="form"
      title={text('title')}
      closeLabel={text('close')}
      busy={busy}
      closesOutside
      onClose={onClose}
      actions={
        <>
          <Button tone="plain" size="large" disabled={busy} onClick={onClose}>
            {text('cancel')}
          </Button>
          {preview && (
            <Button tone="accent" size="large" icon={Upload} disabled={busy} onClick={confirm}>
              {text('importIntoBook')}
            </Button>
          )}
        </>
      }
    >
      <div className={styles.body}>
        {preview ? (
          <Preview preview={preview} mode={mode} busy={busy} onModeChange={setMode} />
        ) : (
          <div className={styles.formats}>
            <CardButton autoFocus disabled={busy} onClick={() => analyze('docx')}>
              <FileText />
              {text('chooseDocx')}
            </CardButton>
            <CardButton disabled={busy} onClick={() => analyze('md')}>
              <FileCode />
              {text('chooseMarkdown')}
            </CardButton>
          </div>
        )}
        {busy && <Waiting>{text(preview ? 'importing' : 'analyzing')}</Waiting>}
        {error && <StatusCallout variant="error">{error}</StatusCallout>}
      </div>
    </Dialog>
  );
}

/**
 * The mode comes from the hook and isn't kept here, because `confirm` sends the hook's value to
 * the host.
 */
function Preview({
  preview,
  mode,
  busy,
  onModeChange,
}: {
  preview: ManuscriptImportPreview;
  mode: ImportMode;
  busy: boolean;
  onModeChange(mode: ImportMode): void;
}) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`book.manuscriptImport.${key}`, values);
  const { items, warnings, detected, parts, chapters, matter, wordCount } = preview;
  const fileName = `${preview.sourceName}.${preview.sourceType}`;
  // With a detected structure there are two modes, without one only the single chapter. The hook
  // sets `mode` to match after each analysis, so a radio button is checked from the start.
  const modes: [ImportMode, label: string][] = [
    ...(detected ? [['detected', text('useDetected')] as [ImportMode, string]] : []),
    ['single-chapter', text('oneChapter')],
  ];
  // Each warning is a code that is looked up below `book.manuscriptImport.warnings`, so a new code
  // needs a translation there. The same code can occur twice, which is why the index is the key.
  return (
    <>
      <div className={styles.file}>
        <FileText />
        <div>
          <p className={styles.name} {...tooltip(fileName)}>
            {fileName}
          </p>
          <p className="meta number">
            {text('summary', { parts, chapters, matter, words: wordCount.toLocaleString(getDateLocale()) })}
          </p>
        </div>
      </div>
      {detected && (
        <section className={styles.structure}>
          <h3 className="caps">{text('detected')}</h3>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll the list */}
          <ol tabIndex={0} aria-label={text('detected')}>
            {items.map(({ title, parentPartIndex }, index) => (
              <li
                key={index} // not the title, which may repeat
                className={classes(parentPartIndex !== null && styles.inPart)}
                {...tooltip(title)}
              >
                {title}
              </li>
            ))}
          </ol>
        </section>
      )}
      <fieldset className={styles.modes} disabled={busy}>
        <legend className="caps">{text('importMode')}</legend>
        {modes.map(([value, label]) => (
          <label key={value}>
            <input
              type="radio"
              name="import-mode"
              checked={mode === value}
              onChange={() => onModeChange(value)}
            />
            {label}
          </label>
        ))}
      </fieldset>
      {warnings.length > 0 && (
        <StatusCallout variant="warning">
          {warnings.map((warning, index) => (
            <p key={index}>{text(`warnings.${warning}`)}</p>
          ))}
        </StatusCallout>
      )}
      <p className="meta">{text('appendNotice')}</p>
    </>
  );
}
