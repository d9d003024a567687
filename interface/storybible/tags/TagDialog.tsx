/*
 * Handles the four changes to a tag in one dialog, whose `kind` decides between name field, colour
 * choice and delete text. On submit the name is checked locally, then the one matching API call is
 * sent. Success goes to `onDone`, and closing is left to the parent. A failure becomes an error
 * code, shown at the name field if it concerns the name and in a callout otherwise. During the
 * call the inputs are disabled and the dialog gets no close handler.
 */
import { Check } from 'lucide-react';
import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { foldTagName, normalizeTagName } from '../../../shared/library/tagNames';
import {
  TAG_COLOR_KEYS,
  type TagApiError,
  type TagApiResult,
  type TagColorKey,
  type TagListEntry,
  type TagRecord,
} from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Dialog, StatusCallout, TextField, tooltip } from '../../ui';
import { tagColors, useTagSwatches } from './swatches';
import styles from './TagDialog.module.css';

/**
 * The optional `tag` of `create` lets both properties be destructured together; a missing tag then
 * means a new one. The other kinds carry the usage count for the delete text.
 */
export type TagAction =
  | { kind: 'create'; tag?: undefined }
  | { kind: 'rename' | 'recolor' | 'delete'; tag: TagRecord & { usageCount: number } };

/**
 * Typed over all error codes, so a new code doesn't compile until it has a text.
 */
const ERROR_KEYS: Record<TagApiError, string> = {
  duplicate: 'tags.duplicate',
  name: 'tags.invalidName',
  color: 'tags.invalidColor',
  missing: 'tags.missing',
  workspace: 'tags.workspace',
  failed: 'tags.failed',
};

const SUBMIT_KEYS: Record<TagAction['kind'], string> = {
  create: 'tags.create',
  rename: 'tags.save',
  recolor: 'tags.save',
  delete: 'tags.deleteTag',
};

/**
 * `normalizeTagName` throws for a name that isn't allowed. Its result is dropped here, because the
 * API gets the text as typed.
 */
function isName(text: string): boolean {
  try {
    normalizeTagName(text);
    return true;
  } catch {
    return false;
  }
}

/** The dialog that creates, renames, recolours or deletes a tag. If that fails, it stays open with its input. */
export function TagDialog({
  action: { kind, tag },
  tags,
  workspacePath,
  onClose,
  onDone,
}: {
  action: TagAction;
  /** All tags of the workspace. If a new name is taken, the error message shows the existing tag's name. */
  tags: readonly TagListEntry[];
  workspacePath: string;
  onClose(): void;
  onDone(): void;
}) {
  const t = useTranslation();
  // Ties the submit button to the form, since the button is among the dialog's actions and outside
  // the form element.
  const formId = useId();
  const [name, setName] = useState(tag?.name ?? '');
  const [colorKey, setColorKey] = useState<TagColorKey>(tag?.colorKey ?? 'neutral');
  const [error, setError] = useState<TagApiError | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  // Only a changed name counts as unsaved input; a different colour doesn't.
  const formState = useUnsavedForm({ saving: isBusy, isUnsaved: () => name !== (tag?.name ?? '') });
  // A ref changes at once. A second submit before the next render would still see the old `isBusy`
  // and send the call twice.
  const isSending = useRef(false);
  const isShown = useRef(true);
  const nameField = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // Set again on each run, because React's strict mode runs the cleanup once and then repeats
    // the effect with the same ref.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const hasName = kind === 'create' || kind === 'rename';
  const isAboutName = error === 'name' || error === 'duplicate';
  // `submit` ends the busy state before it sets the error, so the field is enabled again when it
  // gets the focus.
  useEffect(() => {
    if (isAboutName) nameField.current?.focus();
  }, [isAboutName]);

  // Sends only what the kind changes: a rename has no colour and a recolour no name. Deleting is
  // what remains at the end, so a new kind needs its own branch before that line.
  const send = (): Promise<TagApiResult<unknown>> => {
    const { tags: api } = window.lorewick;
    if (!tag) return api.create({ workspacePath, name, colorKey });
    const { id } = tag;
    if (kind === 'rename') return api.rename({ workspacePath, id, name });
    if (kind === 'recolor') return api.recolor({ workspacePath, id, colorKey });
    return api.delete({ workspacePath, id });
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isSending.current) return;
    if (hasName && !isName(name)) {
      setError('name');
      nameField.current?.focus(); // the effect above only does this for a new error
      return;
    }
    isSending.current = true;
    setIsBusy(true);
    setError(null);
    // A rejected call is turned into an ordinary failed answer, so the lines below still run and
    // the dialog doesn't stay busy.
    const answer = await send().catch(() => ({ ok: false, error: 'failed' }) as const);
    isSending.current = false;
    // If the dialog was removed in the meantime, the answer is dropped: no state is set and
    // `onDone` isn't called.
    if (!isShown.current) return;
    setIsBusy(false);
    if (answer.ok) onDone();
    else setError(answer.error);
  };

  // Compares folded names, the form that `normalizedName` is matched in. If no listed tag matches,
  // the message falls back to the typed name without outer spaces.
  const taken = tags.find(({ normalizedName }) => normalizedName === foldTagName(name));
  const message = error && t(ERROR_KEYS[error], { name: taken?.name ?? name.trim() });
  const title = {
    create: 'tags.new',
    rename: 'tags.rename',
    recolor: 'tags.recolor',
    delete: 'tags.deleteTitle',
  };
  return (
    <Dialog
      title={t(title[kind], { name: tag?.name })}
      onClose={isBusy ? undefined : onClose}
      form={formState}
      actions={
        <>
          <Button tone="plain" size="large" disabled={isBusy} autoFocus={kind === 'delete'} onClick={onClose}>
            {t('tags.cancel')}
          </Button>
          <Button
            type="submit"
            form={formId}
            tone={kind === 'delete' ? 'danger' : 'accent'}
            size="large"
            busy={isBusy}
          >
            {t(isBusy ? 'tags.busy' : SUBMIT_KEYS[kind])}
          </Button>
        </>
      }
    >
      <form id={formId} noValidate onSubmit={(event) => void submit(event)} className={styles.form}>
        {hasName && (
          <TextField
            ref={nameField}
            label={t('tags.name')}
            value={name}
            // Selects only an unchanged name: after a switch of windows, the next key would replace what was typed.
            onFocus={({ target }) => !formState.isUnsaved && target.select()}
            onChange={(text) => {
              setName(text);
              // The error was about the old text. Clearing it also lets the same error move the
              // focus again on the next submit.
              setError(null);
            }}
            required
            disabled={isBusy}
            error={isAboutName && message}
          />
        )}
        {(kind === 'create' || kind === 'recolor') && (
          <ColorChoice
            value={colorKey}
            onChange={setColorKey}
            disabled={isBusy}
            takesFocus={kind === 'recolor'}
          />
        )}
        {kind === 'delete' && (
          <p>
            {tag && tag.usageCount > 0
              ? t('tags.deleteUsed', { count: tag.usageCount.toLocaleString(getDateLocale()) })
              : t('tags.deleteUnused')}{' '}
            {t('tags.deleteSafe')}
          </p>
        )}
        {message && !(isAboutName && hasName) && (
          <StatusCallout variant="error" compact>
            {message}
          </StatusCallout>
        )}
      </form>
    </Dialog>
  );
}

/**
 * The colours as toggle buttons, of which the current one is pressed and ticked. They are plain
 * buttons, so a choice doesn't submit the form around them.
 */
function ColorChoice({
  value,
  onChange,
  disabled,
  takesFocus,
}: {
  value: TagColorKey;
  onChange(key: TagColorKey): void;
  disabled: boolean;
  takesFocus: boolean;
}) {
  const t = useTranslation();
  const swatches = useTagSwatches();
  const first = useRef<HTMLButtonElement>(null);
  // Needed for recolouring, where there is no name field to start in. The focus goes to the first
  // colour, whichever is the current one.
  useEffect(() => {
    if (takesFocus) first.current?.focus();
  }, [takesFocus]);
  return (
    <fieldset disabled={disabled} className={styles.colors}>
      <legend>
        {t('tags.color')} · {t(`tags.colors.${value}`)}
      </legend>
      {TAG_COLOR_KEYS.map((key, at) => {
        const label = t(`tags.colors.${key}`);
        return (
          <button
            key={key}
            type="button"
            aria-label={label}
            {...tooltip(label)}
            aria-pressed={key === value}
            ref={at === 0 ? first : undefined}
            onClick={() => onChange(key)}
            style={tagColors(swatches, key)}
          >
            {key === value && <Check />}
          </button>
        );
      })}
    </fieldset>
  );
}
