import { Pencil, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { ask } from '../../session/questions';
import { useUnsavedField } from '../../session/useUnsavedField';
import { Button, IconButton, TextField, useEscape, useOpener } from '../../ui';
import styles from './links.module.css';

interface StoryBibleLinkRowActionsProps {
  /** "" for none. */
  label: string;
  /** Without it the label cannot be edited. */
  onUpdateLabel?(label: string): Promise<unknown>;
  onDelete(): Promise<unknown>;
}

/** The buttons that edit a link's label and remove the link. */
export function StoryBibleLinkRowActions({ label, onUpdateLabel, onDelete }: StoryBibleLinkRowActionsProps) {
  const t = useTranslation();
  const [draft, setDraft] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const editButton = useOpener(draft !== null);
  useEscape(() => setDraft(null), draft !== null);
  const field = useUnsavedField(draft !== null && draft !== label, isBusy, () => setDraft(null));
  const isRunning = useRef(false); // a ref, because a second click can come before a new state is rendered

  /** Returns whether the operation has succeeded. */
  const run = async (operation: () => Promise<unknown>) => {
    if (isRunning.current) return false;
    isRunning.current = true;
    setBusy(true);
    const isDone = await operation().then(
      () => true,
      () => false,
    );
    setFailed(!isDone);
    isRunning.current = false;
    setBusy(false);
    return isDone;
  };
  const save = async (text: string) => {
    const changed = text.trim();
    if (!changed) return;
    const isStored = changed === label.trim() || (await run(async () => onUpdateLabel?.(changed)));
    if (isStored) setDraft(null);
  };
  const remove = async () => {
    if (isRunning.current) return;
    if (await ask(t('storyBible.entity.removeLinkConfirm'), t('book.covers.remove'))) await run(onDelete);
  };

  return (
    <span className={styles.actions}>
      {draft === null ? (
        <>
          {onUpdateLabel && (
            <IconButton
              ref={editButton}
              size="small"
              icon={Pencil}
              label={t('storyBible.entity.editLinkLabel')}
              disabled={isBusy}
              onClick={() => setDraft(label)}
            />
          )}
          <IconButton
            size="small"
            icon={Trash2}
            label={t('storyBible.entity.removeLink')}
            disabled={isBusy}
            onClick={() => void remove()}
          />
        </>
      ) : (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            void save(draft);
          }}
        >
          <TextField
            ref={field}
            hideLabel
            autoFocus
            label={t('storyBible.entity.editLinkLabel')}
            value={draft}
            disabled={isBusy}
            onChange={setDraft}
          />
          <Button type="submit" disabled={isBusy || !draft.trim()}>
            {t('common.save')}
          </Button>
          <Button tone="plain" disabled={isBusy} onClick={() => setDraft(null)}>
            {t('common.cancel')}
          </Button>
        </form>
      )}
      {hasFailed && (
        <span role="alert" className={styles.error}>
          {t('storyBible.connections.mutationError')}
        </span>
      )}
    </span>
  );
}
