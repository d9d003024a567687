/*
 * Renders the fields for one entry, existing or new, and the cancel and save buttons that go with
 * them. The typed values live in the screen's store: the components subscribe to it, and a change
 * goes back through `screen.edit` as an object with just the changed fields. Submitting the form
 * calls `screen.save`. The buttons may stand outside the form element and reach it by its id, so
 * both must be given the same one. While the screen is busy the fieldset disables its controls,
 * but that has no effect on editable content, so the rich text editor gets `disabled` itself.
 */
import { Star } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import type { ReferenceMentionTarget } from '../../../shared/records';
import { REFERENCE_TYPES } from '../../../shared/records/enumerations';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { Button, Fold, IconButton, Select, StatusCallout, TextArea, TextField } from '../../ui';
import { ReferenceBookChooser } from './ReferenceBookChooser';
import styles from './ReferenceEntryForm.module.css';
import { ReferenceRichEditor, type ReferenceRichEditorHandle } from './ReferenceRichEditor';
import { isTooLong } from './referenceForm';
import { canSave, type ReferencesScreen } from './referencesScreen';

/**
 * Passed as `maxLength` to title, source and attribution, while context gets the larger limit. The
 * content has no `maxLength`: `isTooLong` checks it, and an error appears below the editor.
 */
const LONGEST_DETAIL = 1024;
const LONGEST_CONTEXT = 8192;

interface ReferenceEntryFormProps {
  screen: ReferencesScreen;
  workspacePath: string;
  /** The form's id, for a submit button outside of it. */
  id: string;
  /**
   * Handed on to the rich text editor, so that the owner of the form can focus the content.
   */
  content: Ref<ReferenceRichEditorHandle>;
  /**
   * May reject. The form then reports an unavailable mention through `screen.fail`.
   */
  onMentionNavigate(target: ReferenceMentionTarget): Promise<void>;
  /**
   * Rendered inside the form but after the fieldset, so being busy does not disable it.
   */
  children?: ReactNode;
}

/** The form for an existing or new entry of the reference library. */
export function ReferenceEntryForm({
  screen,
  workspacePath,
  id,
  content,
  onMentionNavigate,
  children,
}: ReferenceEntryFormProps) {
  const t = useTranslation();
  const { form, baseline, selected, books, isBusy } = useStore(screen.store, (state) => state);
  // Called below without its object, so `edit` must work without a `this` from the call.
  const { edit } = screen;
  const count = form.bookIds.length;
  // Counts 0 and 1 pick a key from the array. From 2 on the index is past its end, and the
  // resulting `undefined` falls back to the plural key, where `count` supplies the number.
  const countKey = ['references.unassociated', 'references.bookCountOne'][count] ?? 'references.bookCount';
  return (
    <form
      id={id}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        void screen.save();
      }}
    >
      <fieldset disabled={isBusy} className={styles.form}>
        <div className={styles.kind}>
          <Select
            hideLabel
            label={t('references.type')}
            value={form.type}
            onChange={(type) => edit({ type })}
            options={REFERENCE_TYPES.map((type) => ({ value: type, label: t(`references.types.${type}`) }))}
          />
          <span className="meta">{t(countKey, { count })}</span>
          <IconButton
            icon={Star}
            label={t(form.favorite ? 'references.unfavorite' : 'references.favorite')}
            pressed={form.favorite}
            onClick={() => edit({ favorite: !form.favorite })}
            className={styles.star}
          />
        </div>
        <ReferenceRichEditor
          ref={content}
          workspacePath={workspacePath}
          bookIds={form.bookIds}
          referenceId={selected?.id}
          value={form.content}
          format={form.contentFormat}
          baseline={baseline}
          disabled={isBusy}
          onChange={(text, contentFormat) => edit({ content: text, contentFormat })}
          onNavigate={(target) =>
            void onMentionNavigate(target).catch(() => screen.fail('references.mentionUnavailable'))
          }
        />
        {isTooLong(form) && (
          <StatusCallout variant="error" compact>
            {t('references.contentTooLong')}
          </StatusCallout>
        )}
        <ReferenceBookChooser books={books} value={form.bookIds} onChange={(bookIds) => edit({ bookIds })} />
        <Details screen={screen} />
      </fieldset>
      {children}
    </form>
  );
}

function Details({ screen }: { screen: ReferencesScreen }) {
  const t = useTranslation();
  const { form, selected } = useStore(screen.store, (state) => state);
  const { edit } = screen;
  // Attribution and context are shown if the form or the stored entry has text in them. Looking at
  // the stored entry as well keeps the fields in place while the user empties them: with a stored
  // context and a cleared form, the last item is still truthy. Without a selected entry only the
  // form counts.
  const texts = [form.attribution, form.context, selected?.attribution, selected?.context];
  return (
    <Fold title={t('references.details')} className={styles.details}>
      <TextField
        label={t('references.title')}
        value={form.title}
        maxLength={LONGEST_DETAIL}
        onChange={(title) => edit({ title })}
      />
      <TextField
        label={t('references.source')}
        value={form.source}
        maxLength={LONGEST_DETAIL}
        onChange={(source) => edit({ source })}
      />
      {texts.some(Boolean) && (
        <Fold title={t('references.legacyDetails')} className={styles.details}>
          <TextField
            label={t('references.attribution')}
            value={form.attribution}
            maxLength={LONGEST_DETAIL}
            onChange={(attribution) => edit({ attribution })}
          />
          <TextArea
            label={t('references.context')}
            value={form.context}
            maxLength={LONGEST_CONTEXT}
            onChange={(context) => edit({ context })}
          />
        </Fold>
      )}
    </Fold>
  );
}

/** The buttons "Cancel" and "Save", below the form or in the footer of its dialog. */
export function ReferenceFormActions({
  screen,
  form,
  size,
}: {
  screen: ReferencesScreen;
  /** The id of the form that "Save" submits. */
  form: string;
  size?: 'large';
}) {
  const t = useTranslation();
  // `isSavable` is worked out from the whole state inside the selector, so it follows the typed
  // text as well as the busy flag.
  const { isBusy, isSavable } = useStore(screen.store, (state) => ({
    isBusy: state.isBusy,
    isSavable: canSave(state),
  }));
  return (
    <>
      <Button tone="plain" size={size} disabled={isBusy} onClick={screen.back}>
        {t('references.cancel')}
      </Button>
      <Button type="submit" form={form} tone="accent" size={size} busy={isBusy} disabled={!isSavable}>
        {t(isBusy ? 'references.saving' : 'references.save')}
      </Button>
    </>
  );
}
