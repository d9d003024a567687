import { useTranslation } from '../i18n';
import { Button, Dialog, StatusCallout } from '../ui';

const TITLES = {
  characters: 'storyBible.characters.unsavedTitle',
  locations: 'storyBible.locations.unsavedTitle',
  items: 'items.unsavedTitle',
  references: 'references.unsavedTitle',
};

/** Asks whether to save or discard unsaved changes before the author leaves them. */
export function DraftLeaveDialog({
  busy,
  error,
  onSave,
  onDiscard,
  onStay,
  entity = 'characters',
}: {
  busy: boolean;
  error: string;
  onSave(): void;
  onDiscard(): void;
  onStay(): void;
  entity?: keyof typeof TITLES;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.${entity === 'characters' ? entity : 'locations'}.${key}`);
  return (
    <Dialog
      title={t(TITLES[entity])}
      line={text('unsavedMessage')}
      layer="confirm"
      onClose={busy ? undefined : onStay}
      actions={
        <>
          <Button autoFocus tone="plain" size="large" disabled={busy} onClick={onStay}>
            {text('stay')}
          </Button>
          <Button tone="danger" size="large" disabled={busy} onClick={onDiscard}>
            {text('discard')}
          </Button>
          <Button tone="accent" size="large" busy={busy} onClick={onSave}>
            {t(busy ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      {error && (
        <StatusCallout variant="error" compact>
          {error}
        </StatusCallout>
      )}
    </Dialog>
  );
}
