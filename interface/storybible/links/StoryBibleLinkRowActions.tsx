import { Pencil, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { Button, IconButton, TextField } from '../../ui';
import { confirmDestructiveAction } from '../../ui/toasts';
import styles from './links.module.css';

interface StoryBibleLinkRowActionsProps {
  /** "" for none. */
  label: string;
  /** Without it the label cannot be edited. */
  onUpdateLabel?(label: string): Promise<unknown>;
  onDelete(): Promise<unknown>;
}

/** Edits the label of a link and removes the link. */
export function StoryBibleLinkRowActions({ label, onUpdateLabel, onDelete }: StoryBibleLinkRowActionsProps) {
  const t = useTranslation();
  const [draft, setDraft] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const isRunning = useRef(false); // a second click comes before the state is drawn

  const run = async (operation: () => Promise<unknown>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    setFailed(false);
    try {
      await operation();
    } catch {
      setFailed(true);
    }
    isRunning.current = false;
    setBusy(false);
  };
  const save = (text: string) => {
    const changed = text.trim();
    if (!changed) return;
    if (changed === label.trim()) return setDraft(null);
    void run(async () => {
      await onUpdateLabel?.(changed);
      setDraft(null);
    });
  };
  const remove = () => {
    if (!isRunning.current && confirmDestructiveAction(t('storyBible.entity.removeLinkConfirm')))
      void run(onDelete);
  };

  return (
    <span className={styles.actions}>
      {draft === null ? (
        <>
          {onUpdateLabel && (
            <IconButton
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
            onClick={remove}
          />
        </>
      ) : (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            save(draft);
          }}
        >
          <TextField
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
