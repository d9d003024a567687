/*
 * Confirms the deletion of a location and hands the chosen fate of its sub-locations to the page.
 * The number of children decides the question and the buttons, and each of these buttons runs the
 * same guarded function. While that runs, the dialog can be neither confirmed again nor closed.
 */
import { useRef, useState } from 'react';
import type { LocationDeleteInput, LocationRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Dialog } from '../../ui';
import styles from './DeleteLocationDialog.module.css';

type ChildStrategy = LocationDeleteInput['childStrategy'];

interface DeleteLocationDialogProps {
  open: boolean;
  location: LocationRecord | undefined;
  childCount: number;
  onClose(): void;
  /** The dialog is disabled until the promise settles. If the deletion succeeds, the page closes the dialog. */
  onDelete(childStrategy: ChildStrategy): Promise<void>;
}

/** Asks whether to delete a location, and where to move its sub-locations. */
export function DeleteLocationDialog({
  open,
  location,
  childCount,
  onClose,
  onDelete,
}: DeleteLocationDialogProps) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.locations.${key}`);
  const [isDeleting, setDeleting] = useState(false);
  const isRunning = useRef(false); // a ref, because a second click can come before a new state is rendered
  // This return has to stay below the hooks, since React needs them to run on each render, open or
  // not.
  if (!open || !location) return null;

  async function remove(childStrategy?: ChildStrategy) {
    if (isRunning.current) return;
    isRunning.current = true;
    setDeleting(true);
    try {
      await onDelete(childStrategy);
    } finally {
      // Unlocking in "finally" covers a failed deletion too: the dialog is still open then, and
      // the author can try again or cancel.
      isRunning.current = false;
      setDeleting(false);
    }
  }

  // The first entry is a translation key and the second is what the page receives. With 2 children
  // there are two buttons; with 0 there is one, and its strategy is undefined.
  const choices: [label: string, strategy?: ChildStrategy][] =
    childCount > 0
      ? [
          ['moveChildrenToParent', 'move_to_parent'],
          ['makeChildrenTopLevel', 'make_top_level'],
        ]
      : [['deleteLocation']];
  return (
    <Dialog
      title={text('deleteTitle')}
      line={
        childCount > 0
          ? text('deleteWithChildren')
          : t('storyBible.shared.deleteConfirm', { name: location.name })
      }
      layer="confirm"
      onClose={isDeleting ? undefined : onClose}
    >
      <div className={styles.choices}>
        {choices.map(([label, strategy]) => (
          <Button
            key={label}
            tone="danger"
            size="large"
            disabled={isDeleting}
            onClick={() => void remove(strategy)}
          >
            {text(label)}
          </Button>
        ))}
        <Button tone="plain" size="large" autoFocus disabled={isDeleting} onClick={onClose}>
          {t('common.cancel')}
        </Button>
      </div>
    </Dialog>
  );
}
