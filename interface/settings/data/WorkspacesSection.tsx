/*
 * Lists the recent workspaces and lets the author create, open, rename and delete them. The
 * section decides which row is being renamed and which workspace is up for deletion, while the
 * forms keep only the text being typed. Rows and forms report back through callbacks, and the
 * operations in `workspaces` do the actual work.
 */
import { Check, FolderOpen, Pencil, Trash2, X } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { WorkspaceListing } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import {
  Button,
  Chip,
  ConfirmDialog,
  Fold,
  IconButton,
  List,
  Row,
  TextField,
  tooltip,
  useOpener,
} from '../../ui';
import { SettingsSection } from '../general/settingsParts';
import styles from './data.module.css';
import type { Workspaces } from './useWorkspaces';

type Listed = WorkspaceListing['recent'][number];

export function WorkspacesSection({ workspaces }: { workspaces: Workspaces }) {
  const t = useTranslation();
  // Identifies the row by its path, since two workspaces may have the same name. As there is only
  // one such path, starting to rename another row closes the first form and drops its text.
  const [renamingPath, setRenamingPath] = useState<string | null>(null);
  const [deleting, setDeleting] = useState<Listed | null>(null);
  // Without a listing this is empty, so the list is left out while the forms for creating and
  // opening remain.
  const recent = workspaces.listing?.recent ?? [];
  return (
    <SettingsSection title={t('settings.workspaces')} line={t('appInfo.workspaceDescription')}>
      <CreateForm onCreate={workspaces.create} />
      {recent.length > 0 && (
        <List label={t('settings.workspaces')} className={styles.workspaces}>
          {recent.map((listed) => (
            <Workspace
              key={listed.path}
              listed={listed}
              workspaces={workspaces}
              isRenaming={listed.path === renamingPath}
              onRenamingChange={(isRenaming) => setRenamingPath(isRenaming ? listed.path : null)}
              onDelete={recent.length < 2 ? undefined : () => setDeleting(listed)}
            />
          ))}
        </List>
      )}
      <Fold title={t('appInfo.existingWorkspace')} className={styles.existing}>
        <p>{t('appInfo.existingWorkspaceDescription')}</p>
        <Button icon={FolderOpen} onClick={() => void workspaces.openFolder()}>
          {t('appInfo.openWorkspaceFolder')}
        </Button>
      </Fold>
      {deleting && (
        <ConfirmDialog
          danger
          title={t('settings.deleteWorkspace')}
          message={t('settings.deleteWorkspaceConfirm', { name: nameApart(deleting, recent) })}
          confirmLabel={t('common.delete')}
          onCancel={() => setDeleting(null)}
          onConfirm={() => {
            // Both states are cleared before the removal starts, so the dialog doesn't stay open
            // while the host works. An open rename form closes too, even if it belongs to another
            // row.
            setDeleting(null);
            setRenamingPath(null);
            void workspaces.remove(deleting.path);
          }}
        />
      )}
    </SettingsSection>
  );
}

/** The workspace's name, followed by its folder if another workspace has the same name. */
const nameApart = ({ name, path }: Listed, all: readonly Listed[]): string =>
  all.some((other) => other.name === name && other.path !== path) ? `${name} (${path})` : name;

function Workspace({
  listed,
  workspaces,
  isRenaming,
  onRenamingChange,
  onDelete,
}: {
  listed: Listed;
  workspaces: Workspaces;
  isRenaming: boolean;
  onRenamingChange(isRenaming: boolean): void;
  /**
   * Absent when fewer than two workspaces are listed, which disables the delete button: the last
   * one can't be deleted here.
   */
  onDelete?(): void;
}) {
  const t = useTranslation();
  // Must stay above the early return, because React needs the same hooks in the same order whether
  // or not the row is being renamed.
  const pencil = useOpener(isRenaming);
  if (isRenaming)
    return (
      <RenameForm
        name={listed.name}
        onRename={async (name) => {
          // If the rename doesn't succeed, the form stays open with the typed name, ready for
          // another try.
          if (await workspaces.rename(listed.path, name)) onRenamingChange(false);
        }}
        onCancel={() => onRenamingChange(false)}
      />
    );
  return (
    <Row
      end={listed.isActive && <Chip>{t('common.active')}</Chip>}
      onClick={() => void workspaces.open(listed.path)}
      actions={
        <>
          <IconButton
            ref={pencil}
            icon={Pencil}
            label={t('settings.renameWorkspace')}
            onClick={() => onRenamingChange(true)}
          />
          <IconButton
            tone="danger"
            icon={Trash2}
            label={t('settings.deleteWorkspace')}
            disabled={!onDelete}
            onClick={onDelete}
          />
        </>
      }
    >
      <span {...tooltip(listed.path)}>{listed.name}</span>
    </Row>
  );
}

function CreateForm({ onCreate }: { onCreate(name: string): Promise<boolean> }) {
  const t = useTranslation();
  const [text, setText] = useState('');
  const [isCreating, setCreating] = useState(false);
  // Surrounding spaces don't count: " Novel " is created as "Novel", and a text of spaces alone
  // leaves the button disabled.
  const name = text.trim();

  async function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Repeats the button's condition, so that a submission by another route can't create a
    // nameless workspace or a second one while the first is under way.
    if (!name || isCreating) return;
    setCreating(true);
    // The text is cleared only on success, so that a failed attempt doesn't have to be typed
    // again.
    if (await onCreate(name)) setText('');
    setCreating(false);
  }

  return (
    <form className={styles.create} onSubmit={(event) => void submit(event)}>
      <TextField
        hideLabel
        label={t('settings.newWorkspaceName')}
        placeholder={t('settings.newWorkspaceNamePlaceholder')}
        value={text}
        onChange={setText}
      />
      <Button type="submit" disabled={!name || isCreating}>
        {t(isCreating ? 'settings.creatingWorkspace' : 'settings.createWorkspace')}
      </Button>
    </form>
  );
}

function RenameForm({
  name,
  onRename,
  onCancel,
}: {
  name: string;
  onRename(name: string): Promise<void>;
  onCancel(): void;
}) {
  const t = useTranslation();
  // The current name is only the starting value. If `name` changes while the form is open, the
  // author's text is kept.
  const [text, setText] = useState(name);
  return (
    <form
      className={styles.rename}
      onSubmit={(event) => {
        event.preventDefault();
        // A blank name is ignored and the form stays open. An unchanged name is passed on like any
        // other.
        if (text.trim()) void onRename(text.trim());
      }}
    >
      <TextField
        autoFocus
        hideLabel
        label={t('settings.renameWorkspace')}
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          // Escape gives up the typed name without calling `onRename`; other keys keep their usual
          // effect.
          if (event.key !== 'Escape') return;
          event.preventDefault();
          onCancel();
        }}
      />
      <IconButton type="submit" icon={Check} label={t('common.save')} />
      <IconButton icon={X} label={t('common.cancel')} onClick={onCancel} />
    </form>
  );
}
