/*
 * Shows the form in which a new character is written and saved. The form values, the biography,
 * the saving and the sketching all live in the one draft that useNewCharacter returns. The dialog
 * passes that draft with its own props to three sections, which read from it and write back
 * through its update function, so they hold no form state themselves. Changing the book in the
 * first section therefore changes the links offered in the last one.
 */
import { Sparkles } from 'lucide-react';
import { useMemo } from 'react';
import { getManuscriptDocumentIds } from '../../../shared/books/bookStory';
import type {
  CharacterRecord,
  DocumentRecord,
  LocationRecord,
  MediaAssetRecord,
} from '../../../shared/records';
import { EntityRichFieldNotice } from '../../editor/richField/EntityRichFieldNotice';
import { useTranslation } from '../../i18n';
import { Button, Dialog, onEnter, StatusCallout, TextArea, TextField } from '../../ui';
import {
  BookSelect,
  CharacterExtendedFieldsSection,
  ColorSwatches,
  StatusSelect,
  StoryBibleCollapsibleSection,
  StoryBiblePortraitPicker,
  storyBibleFieldLabel,
} from '../fields';
import { TagAssignmentField } from '../tags';
import { BiographyField } from './BiographyField';
import type { CharacterForm } from './characterForm';
import styles from './dialog.module.css';
import { type NewCharacter, useNewCharacter } from './useNewCharacter';

interface CharacterDialogProps {
  projectId: string;
  /** The book preselected for the new character; null for one that all books share. */
  defaultBookId: string | null;
  books: readonly DocumentRecord[];
  documents: readonly DocumentRecord[];
  locations: readonly LocationRecord[];
  mediaAssets: readonly MediaAssetRecord[];
  allCharacters: readonly CharacterRecord[];
  /**
   * Without it the sketch button is left out of the story section; the rest of the form stays the
   * same.
   */
  aiEnabled: boolean;
  /**
   * Not passed to the dialog frame while the draft is busy, and the Cancel button is disabled for
   * the same time, so neither can drop a form that is being worked on.
   */
  onClose(): void;
  onSaved(character: CharacterRecord): void;
}

/**
 * What a section receives: the dialog's props and the shared draft. A section must not call
 * useNewCharacter itself, since that would give it a second, separate form.
 */
type Part = CharacterDialogProps & { draft: NewCharacter };

/** Creates a character. */
export function CharacterDialog(dialog: CharacterDialogProps) {
  // The character has no id yet, so the tag field's owner carries the project and a null entityId,
  // and the chosen tags wait in the form as tagEdit.
  const { projectId, onClose } = dialog;
  const t = useTranslation();
  // Shortens the translation keys of this folder: text('addTitle') looks up
  // storyBible.characters.addTitle.
  const text = (key: string) => t(`storyBible.characters.${key}`);
  const draft = useNewCharacter(dialog);
  // While isBusy holds, the fieldset disables the native controls inside it, and both buttons are
  // disabled too. Save is also blocked while the biography is disabled. The label of Save depends
  // on isSaving alone, so being busy for another reason does not make it say that it is saving.
  const { form, update, isBusy, error } = draft;
  return (
    <Dialog
      title={text('addTitle')}
      line={text('dialogDescription')}
      size="form"
      layer="character-dialog"
      closesOutside
      form={draft.formState}
      onClose={isBusy ? undefined : onClose}
      actions={
        <>
          <Button tone="plain" size="large" disabled={isBusy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            tone="accent"
            size="large"
            disabled={isBusy || draft.biography.disabled}
            onClick={() => void draft.save()}
          >
            {t(draft.isSaving ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <fieldset disabled={isBusy} className={styles.form}>
        <TagAssignmentField
          owner={{ projectId, entityType: 'character', entityId: null }}
          value={form.tagEdit}
          onChange={(edit) => update('tagEdit', edit ?? undefined)}
          disabled={isBusy}
        />
        <BasicInformation {...dialog} draft={draft} />
        <StoryInformation {...dialog} draft={draft} />
        <AdditionalDetails {...dialog} draft={draft} />
      </fieldset>
      {error && (
        <div className={styles.error}>
          <StatusCallout variant="error">{error}</StatusCallout>
        </div>
      )}
    </Dialog>
  );
}

/**
 * The fields that identify the character. Enter in the name field saves, just as the Save button
 * does. The portrait needs a name even before one is typed, so an empty name falls back to the
 * untitled text, and removing the picture stores an empty string because the form holds no null
 * there.
 */
function BasicInformation({ draft: { form, update, nameField, save }, projectId, books, mediaAssets }: Part) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.characters.${key}`);
  return (
    <section className={styles.group}>
      <h3>{text('basicInformation')}</h3>
      <div className={styles.basic}>
        <StoryBiblePortraitPicker
          {...{ projectId, mediaAssets }}
          label={text('portraitLabel')}
          name={form.name || text('untitled')}
          color={form.color}
          mediaId={form.portraitMediaId}
          onChange={(id) => update('portraitMediaId', id ?? '')}
        />
        <div className={styles.pair}>
          <TextField
            ref={nameField}
            autoFocus
            label={t('storyBible.shared.name')}
            value={form.name}
            onChange={(name) => update('name', name)}
            onKeyDown={onEnter(save)}
            className={styles.wide}
          />
          <StatusSelect list="role" value={form.role} onChange={(role) => update('role', role)} />
          <StatusSelect
            list="storyStatus"
            value={form.storyStatus}
            onChange={(status) => update('storyStatus', status)}
          />
          <BookSelect
            label={text('scopeLabel')}
            documents={books}
            value={form.manuscriptId}
            onChange={(id) => update('manuscriptId', id)}
            className={styles.wide}
          />
          <div className={styles.wide}>
            <ColorSwatches value={form.color} onChange={(color) => update('color', color)} />
          </div>
        </div>
      </div>
    </section>
  );
}

function StoryInformation({ draft, aiEnabled }: Part) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.characters.${key}`);
  // The biography has state of its own beside the form: the editor shows biography.value in
  // biography.inputFormat, while the form keeps what biography.project makes of the same text. It
  // can be disabled on its own, apart from the busy state that the whole form shares.
  const { form, update, biography, isBusy } = draft;
  return (
    <section className={styles.group}>
      <h3>{text('storyInformation')}</h3>
      <TextArea
        label={t('storyBible.shared.description')}
        placeholder={text('descriptionPlaceholder')}
        value={form.description}
        onChange={(description) => update('description', description)}
      />
      <TextField
        label={t('storyBible.fields.aliases')}
        placeholder={text('aliasesPlaceholder')}
        value={form.aliases}
        onChange={(aliases) => update('aliases', aliases)}
      />
      <div className={styles.pair}>
        <Areas draft={draft} fields={['appearance', 'personality']} />
      </div>
      <div className={styles.biography}>
        <span>{t('storyBible.fields.biography')}</span>
        <BiographyField
          toolbarAlwaysVisible
          undoable
          label={t('storyBible.fields.biography')}
          placeholder={text('biographyPlaceholder')}
          value={biography.value}
          inputFormat={biography.inputFormat}
          disabled={biography.disabled || isBusy}
          onChange={(html) => {
            // Both calls are needed. This one feeds the value that the editor shows.
            biography.update(html);
            // Puts the projected text into the form; without it the form would keep the biography
            // it had before the edit.
            update('biography', biography.project(html));
          }}
        />
        <EntityRichFieldNotice {...biography} onConfirm={biography.setConfirmed} />
      </div>
      {aiEnabled && (
        <Button
          icon={Sparkles}
          busy={draft.isSketching}
          onClick={() => void draft.sketch()}
          className={styles.sketch}
        >
          {text(draft.isSketching ? 'generatingSketch' : 'aiSketch')}
        </Button>
      )}
    </section>
  );
}

function AdditionalDetails({ draft, projectId, documents, locations }: Part) {
  const t = useTranslation();
  // The extended section reports a field name with a value, and the casts in updateField switch
  // off the check that the two belong together. The compiler will not notice a wrong pair there.
  const { form, update } = draft;
  // Limits what the extended fields can point to, according to the selected book. With book b1,
  // its manuscript documents and the locations whose manuscriptId is b1 are offered, but not a
  // location that all books share. It is memoized because it walks both lists, and typing in other
  // fields would otherwise repeat that.
  const offered = useMemo(() => {
    // An empty manuscriptId stands for no book. The set is then empty, so no documents are
    // offered, while locations with a null manuscriptId match, because null is turned into the
    // same empty string.
    const inBook = new Set(form.manuscriptId ? getManuscriptDocumentIds(form.manuscriptId, documents) : []);
    return {
      documents: documents.filter(({ id }) => inBook.has(id)),
      locations: locations.filter(({ manuscriptId }) => (manuscriptId ?? '') === form.manuscriptId),
    };
  }, [form.manuscriptId, documents, locations]);
  return (
    <StoryBibleCollapsibleSection title={t('storyBible.characters.additionalDetails')} defaultOpen={false}>
      <div className={styles.pair}>
        <Areas draft={draft} fields={['goals', 'fears', 'flaws', 'arc']} />
      </div>
      <Areas draft={draft} fields={['povNotes']} />
      <CharacterExtendedFieldsSection
        {...{ form, projectId }}
        {...offered}
        updateField={(field, value) => update(field as keyof CharacterForm, value as never)}
      />
    </StoryBibleCollapsibleSection>
  );
}

/**
 * Renders a text area for each given field, in the given order. The parent supplies the layout,
 * which is why this returns a bare list with keys.
 */
function Areas({
  draft: { form, update },
  fields,
}: {
  draft: NewCharacter;
  /**
   * Each name serves three times: as the key in the form, as input to storyBibleFieldLabel and as
   * the start of a placeholder key. For example, goals uses
   * storyBible.characters.goalsPlaceholder, so a name added here needs such a text too.
   */
  fields: readonly ('appearance' | 'personality' | 'goals' | 'fears' | 'flaws' | 'arc' | 'povNotes')[];
}) {
  const t = useTranslation();
  return fields.map((field) => (
    <TextArea
      key={field}
      label={t(storyBibleFieldLabel(field))}
      placeholder={t(`storyBible.characters.${field}Placeholder`)}
      value={form[field]}
      onChange={(value) => update(field, value)}
    />
  ));
}
