/*
 * Draws the settings section that exports the workspace and imports a copy. State and actions come
 * from `usePortableBackup`; its result is handed down as `backup`, and the components here show it
 * and call its methods. An import goes through a preview, in which the user names the new
 * workspace, before `confirm` is called with the preview's ticket. Problem, preview and result are
 * drawn independently of each other, each only while `backup` holds one.
 */
import { Download, FolderOpen, Upload, X } from 'lucide-react';
import type {
  PortableExportResult,
  PortableImportPreview,
  PortableLocationProblem,
  WorkspaceSnapshot,
} from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { Button, Fold, reveal, StatusCallout, TextField, Waiting } from '../../ui';
import { SettingsSection } from '../general/settingsParts';
import styles from './PortableBackupPanel.module.css';
import { type PortableBackup, usePortableBackup } from './usePortableBackup';

/** The kinds of records whose numbers are shown before an import, in this order. */
const COUNT_KEYS = [
  'books',
  'chapters',
  'characters',
  'locations',
  'timeline_events',
  'items',
  'authors',
  'organizations',
  'secrets',
  'notes',
  'research',
  'posts',
  'ai_memories',
  'reference_entries',
  'document_comments',
  'document_revisions',
  'assets',
];

/** Exports the workspace as a folder of readable files, and imports such a folder as a new workspace. */
export function PortableBackupPanel(properties: {
  onWorkspaceRestored(snapshot: WorkspaceSnapshot): void;
  /** Called after a folder was imported as a new workspace. */
  onImported(): void;
  /**
   * Without it a location problem is still explained, but there is no button to open the location.
   */
  onOpenLocation?(projectId: string, locationId: string): void;
}) {
  const t = useTranslation();
  const backup = usePortableBackup(properties);
  const { isBusy, preview } = backup;
  // An open preview also locks both buttons, so that no other export or import is started from
  // here before the user has confirmed or cancelled.
  const isLocked = isBusy || preview !== null;
  return (
    <SettingsSection
      title={t('settings.portable.title')}
      line={t('settings.portable.description')}
      action={
        <>
          <Button icon={Upload} disabled={isLocked} onClick={() => void backup.openCopy()}>
            {t('settings.portable.import')}
          </Button>
          <Button icon={Download} disabled={isLocked} onClick={() => void backup.exportCopy()}>
            {t('settings.portable.export')}
          </Button>
        </>
      }
    >
      <p className={styles.note}>{t('settings.portable.disclosure')}</p>
      {isBusy && <Waiting className={styles.working}>{t('settings.portable.working')}</Waiting>}
      <Trouble backup={backup} canOpenLocation={properties.onOpenLocation !== undefined} />
      {preview && <Preview preview={preview} backup={backup} />}
      <Result backup={backup} />
    </SettingsSection>
  );
}

/**
 * Shows the error sentence, and adds the location and the diagnostic only if there are any. The
 * diagnostic stays folded, because it is a detail for support and not for the user.
 */
function Trouble({ backup, canOpenLocation }: { backup: PortableBackup; canOpenLocation: boolean }) {
  const t = useTranslation();
  if (!backup.trouble) return null;
  const { error, diagnostic, location } = backup.trouble;
  return (
    <div ref={reveal}>
      <StatusCallout variant="error" className={styles.block}>
        <p>{error}</p>
        {location && <LocationProblem location={location} backup={backup} canOpen={canOpenLocation} />}
        {diagnostic && (
          <Fold title={t('storyBible.locations.hierarchyGuard.supportDetails')} className={styles.details}>
            <code>{diagnostic}</code>
          </Fold>
        )}
      </StatusCallout>
    </div>
  );
}

/**
 * Explains a conflict between a location and its parent by naming both, each with the scope in
 * which it is visible.
 */
function LocationProblem({
  location,
  backup,
  canOpen,
}: {
  location: PortableLocationProblem;
  backup: PortableBackup;
  canOpen: boolean;
}) {
  const t = useTranslation();
  // `null` means that the location is visible in the whole workspace; otherwise the text names the
  // book. Both the child and the parent go through this, so the message can show how their scopes
  // differ.
  const scope = (book: string | null) =>
    book === null
      ? t('storyBible.locations.hierarchyGuard.workspaceVisibility')
      : t('storyBible.locations.hierarchyGuard.bookVisibility', { book });
  return (
    <>
      <p>
        {t('storyBible.locations.hierarchyGuard.portableMessage', {
          child: location.conflictName,
          childScope: scope(location.bookName),
          parent: location.parentName,
          parentScope: scope(location.parentBookName),
        })}
      </p>
      {canOpen && (
        <Button icon={FolderOpen} disabled={backup.isBusy} onClick={() => void backup.openLocation(location)}>
          {t('storyBible.locations.hierarchyGuard.openLocation', { name: location.name })}
        </Button>
      )}
    </>
  );
}

/**
 * Asks for the name of the new workspace and shows what the copy contains. Kinds that are missing
 * from the counts or have a count of zero are left out: with 2 books and 0 notes, only the books
 * are listed. The name is kept in `backup`, which is why `confirm` needs only the ticket.
 */
function Preview({ preview, backup }: { preview: PortableImportPreview; backup: PortableBackup }) {
  const t = useTranslation();
  const { isBusy, name } = backup;
  // A name made up of spaces counts as empty. The check of `isBusy` keeps a second submit from
  // starting another import while one is under way.
  const canConfirm = !isBusy && name.trim() !== '';
  return (
    <form
      ref={reveal}
      className={styles.preview}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Repeats the condition that disables the button, so the rule also holds if the form is
        // submitted in another way.
        if (canConfirm) void backup.confirm(preview.ticket);
      }}
    >
      <h3>{t('settings.portable.preview')}</h3>
      <p>{t('settings.portable.newOnly')}</p>
      <TextField
        autoFocus
        className={styles.name}
        label={t('settings.portable.name')}
        value={name}
        maxLength={200}
        disabled={isBusy}
        onChange={backup.setName}
      />
      <dl className={styles.counts}>
        {COUNT_KEYS.filter((key) => (preview.counts[key] ?? 0) > 0).map((key) => (
          <div key={key}>
            <dt>{t(`settings.portable.counts.${key}`)}</dt>
            <dd>{preview.counts[key]?.toLocaleString(getDateLocale())}</dd>
          </div>
        ))}
      </dl>
      {preview.warnings.length > 0 && <p>{t('settings.portable.archive')}</p>}
      <div className={styles.actions}>
        <Button type="submit" tone="accent" icon={Upload} disabled={!canConfirm}>
          {t('settings.portable.confirm')}
        </Button>
        <Button icon={X} disabled={isBusy} onClick={backup.cancel}>
          {t('common.cancel')}
        </Button>
      </div>
    </form>
  );
}

/**
 * Reports a finished export or import, and offers to open the folder. Only an import has a new
 * workspace to open, so the second button needs `imported`.
 */
function Result({ backup }: { backup: PortableBackup }) {
  const t = useTranslation();
  const { exported, imported, isBusy } = backup;
  if (!exported && !imported) return null;
  const missing = exported?.missingFiles ?? [];
  // An import comes first if both results are held. For an export, one missing file is enough for
  // "incomplete" and a warning, while an empty list gives "exported" and a success. The value is
  // also the end of a translation key, so it can't be renamed here alone.
  const result = imported ? 'imported' : missing.length ? 'incomplete' : 'exported';
  return (
    <div ref={reveal}>
      <StatusCallout variant={result === 'incomplete' ? 'warning' : 'success'} className={styles.block}>
        <p>{t(`settings.portable.${result}`)}</p>
        <div className={styles.actions}>
          <Button size="small" icon={FolderOpen} disabled={isBusy} onClick={() => void backup.openFolder()}>
            {t('settings.portable.openFolder')}
          </Button>
          {imported && (
            <Button size="small" disabled={isBusy} onClick={() => void backup.openWorkspace(imported.path)}>
              {t('settings.portable.openWorkspace')}
            </Button>
          )}
        </div>
      </StatusCallout>
      {exported && <Warnings exported={exported} />}
    </div>
  );
}

/**
 * Either list may be left out of the result; the defaults then make it empty, and its block isn't
 * drawn. Both blocks can appear together.
 */
function Warnings({
  exported: { sourceWarnings = [], missingFiles = [] },
}: {
  exported: PortableExportResult;
}) {
  const t = useTranslation();
  return (
    <>
      {sourceWarnings.length > 0 && (
        <StatusCallout variant="error" className={styles.block}>
          <h3>{t('settings.portable.sourceWarnings')}</h3>
          <Names names={sourceWarnings} />
        </StatusCallout>
      )}
      {missingFiles.length > 0 && (
        <StatusCallout variant="error" className={styles.block}>
          <p>{t('settings.portable.missingMedia', { count: missingFiles.length })}</p>
          <Names names={missingFiles} />
        </StatusCallout>
      )}
    </>
  );
}

/**
 * The index serves as the key, because the same name may occur twice. That works here since the
 * entries hold no state of their own.
 */
function Names({ names }: { names: readonly string[] }) {
  return (
    <ul className={styles.names}>
      {names.map((name, index) => (
        <li key={index}>{name}</li>
      ))}
    </ul>
  );
}
