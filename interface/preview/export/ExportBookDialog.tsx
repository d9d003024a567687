import { Download, FolderOpen } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import type { DocumentRecord, ExportFormat, Terminology } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { getBookLabels, getLocalizedPreviewPresets } from '../../i18n/labels/books';
import type { TitlePageMode } from '../../session/pageProperties';
import {
  Button,
  classes,
  Dialog,
  Field,
  Fold,
  reveal,
  SegmentedControl,
  Select,
  StatusCallout,
  TextField,
} from '../../ui';
import { BookLayoutPanel } from '../BookLayoutPanel';
import styles from './ExportBookDialog.module.css';
import { getExportCapabilities, getExportFormats, getExportPresets } from './exportChoices';
import { useBookExport } from './useBookExport';
import { useExportAuthor } from './useExportAuthor';

interface ExportBookDialogProperties {
  open: boolean;
  onClose(): void;
  workspaceProjectId: string;
  manuscript: DocumentRecord;
  terms: Terminology;
  enabledPluginIds: string[];
  titlePageMode?: TitlePageMode;
  hasCustomTitlePage?: boolean;
  onDocumentsChanged(documents: DocumentRecord[]): void;
}

interface Choice {
  format: ExportFormat;
  presetKey: string;
}

/** Keeps format and preset until the book's page is left. Author and output file are reset when the dialog opens. */
export function ExportBookDialog({ open, ...properties }: ExportBookDialogProperties) {
  const [choice, setChoice] = useState<Choice>({ format: 'html', presetKey: 'print-6x9' });
  const [isExporting, setExporting] = useState(false);
  if (!open) return null;
  const { workspaceProjectId, manuscript } = properties;
  return (
    <OpenDialog
      key={`${workspaceProjectId} ${manuscript.id}`}
      {...properties}
      {...{ choice, setChoice, isExporting }}
      // One export at a time: `isExporting` outlives a change of the format and the closing of the dialog.
      runExport={async (task) => {
        setExporting(true);
        await task().finally(() => setExporting(false));
      }}
    />
  );
}

function OpenDialog({
  choice,
  setChoice,
  isExporting,
  runExport,
  onClose,
  workspaceProjectId,
  manuscript,
  terms,
  enabledPluginIds,
  titlePageMode = 'auto',
  hasCustomTitlePage = false,
  onDocumentsChanged,
}: Omit<ExportBookDialogProperties, 'open'> & {
  choice: Choice;
  setChoice(choice: Choice): void;
  isExporting: boolean;
  runExport(task: () => Promise<void>): Promise<void>;
}) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string>) => t(`book.exportDialog.${key}`, values);
  const formats = getExportFormats(enabledPluginIds);
  const format = formats.find(({ value }) => value === choice.format)?.value ?? 'docx';
  const presetsOf = (chosen: ExportFormat) => getExportPresets(chosen, getLocalizedPreviewPresets(t));
  const presets = presetsOf(format);
  const { presetLabel, hasDesign, hasAuthor } = getExportCapabilities(
    format,
    hasCustomTitlePage && titlePageMode === 'auto',
  );
  const { author, setAuthor, linked, isMissing } = useExportAuthor(workspaceProjectId, manuscript.id);
  const { savePath, outcome, startOver, chooseLocation, exportBook } = useBookExport(
    manuscript.title,
    format,
  );

  function chooseFormat(next: ExportFormat) {
    const isKept = presetsOf(next).some(({ key }) => key === choice.presetKey);
    setChoice({ format: next, presetKey: isKept ? choice.presetKey : 'print-6x9' });
    startOver();
  }

  const writeFile = (outputPath: string) =>
    runExport(() =>
      exportBook(
        {
          projectId: workspaceProjectId,
          manuscriptId: manuscript.id,
          format,
          presetKey: choice.presetKey,
          title: manuscript.title,
          author,
          coverImagePath: manuscript.coverImagePath,
          chapterLabel: terms.chapter,
          manuscriptLabel: terms.manuscript,
          labels: getBookLabels(t),
          titlePageMode,
        },
        outputPath,
      ),
    );
  const latestWriteFile = useRef(writeFile);
  latestWriteFile.current = writeFile;

  async function start({ detail }: MouseEvent) {
    if (detail > 1) return; // a double click would open two file dialogs
    // The button stays enabled while the file dialog is open, so that the author can click again if it can't be seen.
    const outputPath = savePath ?? (await chooseLocation());
    // Not `writeFile`: author and preset may have been changed while the file dialog was open.
    if (outputPath) await latestWriteFile.current(outputPath);
  }

  return (
    <Dialog
      size="form"
      className={styles.dialog}
      title={
        <>
          <span className={classes('caps', styles.eyebrow)}>
            {text('exportLabel', { manuscript: terms.manuscript })}
          </span>
          {manuscript.title}
        </>
      }
      line={text('exportDescription', {
        manuscript: terms.manuscript.toLowerCase(),
        chapters: terms.chapters.toLowerCase(),
      })}
      onClose={onClose}
      actions={
        <>
          <Button tone="plain" size="large" onClick={onClose}>
            {text('close')}
          </Button>
          <Button
            tone="accent"
            size="large"
            icon={Download}
            busy={isExporting}
            disabled={hasAuthor && isMissing}
            onClick={start}
          >
            {text('exportButton', { manuscript: terms.manuscript })}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <Field label={text('format')}>
          {() => (
            <SegmentedControl
              label={text('format')}
              value={format}
              options={formats.map(({ value, label }) => ({ value, label }))}
              onChange={chooseFormat}
            />
          )}
        </Field>
        {hasAuthor ? (
          <TextField
            label={text('author')}
            value={author}
            onChange={setAuthor}
            hint={
              linked.length > 1 && (
                <>
                  {text('multipleAuthors')}
                  <br />
                  {linked.map(({ name }) => name).join(' · ')}
                </>
              )
            }
          />
        ) : (
          <p className="meta">{text('customTitleCredit')}</p>
        )}
        <p className="meta">
          {text(`${format}Hint`)}
          {(format === 'html' || format === 'epub') && ` ${text('languageUnknown')}`}
        </p>
        {presetLabel && (
          <Select
            label={text(presetLabel)}
            value={choice.presetKey}
            options={presets.map(({ key, label, fontSize, lineHeight }, index) => ({
              value: key,
              label: format === 'pdf' ? label : `${index + 1}: ${fontSize} / ${lineHeight}`,
            }))}
            onChange={(presetKey) => setChoice({ ...choice, presetKey })}
          />
        )}
        {hasDesign && (
          <Fold title={text('design')} className={styles.design}>
            <p className="meta">{text(`${format}DesignHint`)}</p>
            <BookLayoutPanel manuscript={manuscript} onDocumentsChanged={onDocumentsChanged} />
          </Fold>
        )}
        <ExportLocation {...{ savePath, outcome }} onChoose={chooseLocation} />
      </div>
    </Dialog>
  );
}

/** The chosen output file, and the result of the export. */
function ExportLocation({
  savePath,
  outcome,
  onChoose,
}: Pick<ReturnType<typeof useBookExport>, 'savePath' | 'outcome'> & { onChoose(): void }) {
  const t = useTranslation();
  const text = (key: string) => t(`book.exportDialog.${key}`);
  return (
    <>
      <Field label={text('saveLocation')} hint={text('saveLocationHint')}>
        {(names) => (
          <div className={styles.location}>
            <Button {...names} icon={FolderOpen} onClick={onChoose}>
              {text('chooseLocation')}
            </Button>
            <span className={savePath ? styles.path : 'meta'}>
              {savePath ?? text('saveLocationPlaceholder')}
            </span>
          </div>
        )}
      </Field>
      {outcome.status !== 'idle' && (
        <div ref={reveal}>
          <StatusCallout variant={outcome.status === 'error' ? 'error' : 'success'}>
            {outcome.message}
            {outcome.outputPath && <div className={styles.path}>{outcome.outputPath}</div>}
          </StatusCallout>
        </div>
      )}
    </>
  );
}
