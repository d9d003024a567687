/*
 * Renders the written fields of a character in sections, each either as text or as inputs. The
 * presence of editor.form decides between the two for the whole sheet: inputs take their values
 * from the form and write back through the editor, while reading uses the saved record. Small
 * helpers build the sections from lists of field names, and FieldRows turns such a list into rows.
 * The biography goes its own way, with one component for editing and another for reading.
 */
import { type ReactNode, useId } from 'react';
import type {
  CharacterRecord,
  DocumentRecord,
  LocationRecord,
  MediaAssetRecord,
} from '../../../shared/records';
import { CHARACTER_FIELDS, type CharacterText, textsInBands } from '../../../shared/storybible/recordFields';
import { EntityRichFieldNotice } from '../../editor/richField/EntityRichFieldNotice';
import { RichTextReader } from '../../editor/richField/RichTextReader';
import { useEntityRichField } from '../../editor/richField/useEntityRichField';
import { useTranslation } from '../../i18n';
import { classes, TextArea, TextField } from '../../ui';
import {
  CharacterProfileIdentityFields,
  readStoryBibleCustomFieldDefinitions,
  StoryBibleCustomFieldsSection,
  storyBibleFieldLabel,
} from '../fields';
import { TagAssignmentField, useTagsEnabled } from '../tags';
import { BiographyField, usePreparedBiographyField } from './BiographyField';
import styles from './profile.module.css';
import type { CharacterDraftEditor } from './useCharacterWorkspaceDraft';

/**
 * These four lists are needed more than once per render, to test whether a section has content and
 * then to fill it, so they are computed once when the module loads.
 */
const MOTIVATION = textsInBands('motivation');
const VOICE = textsInBands('voice');
const DETAILS = textsInBands('details');
const SUPPORTING = textsInBands('supporting');

/**
 * Null, undefined and mere spaces are blank. The number 0 and the value false are not, because
 * they become the texts 0 and false, so a custom field with such a value is still shown.
 */
const isBlank = (value: unknown): boolean => String(value ?? '').trim() === '';

interface CharacterProfileContentProps {
  character: CharacterRecord;
  editor?: CharacterDraftEditor;
  /** Inputs have the id "prefix-field", by which the profile finds and focuses an invalid one. */
  idPrefix?: string;
  documents: readonly DocumentRecord[];
  locations: readonly LocationRecord[];
  mediaAssets: readonly MediaAssetRecord[];
}

/** The texts about a character, in sections. Except for the biography, empty ones are shown only during editing. */
export function CharacterProfileContent({
  character,
  editor,
  idPrefix,
  documents,
  locations,
  mediaAssets,
}: CharacterProfileContentProps) {
  const t = useTranslation();
  // Generated even if a prefix is passed, because a hook must run on every render and so cannot
  // stand behind the fallback.
  const ownId = useId();
  const areTagsEnabled = useTagsEnabled();
  usePreparedBiographyField();
  // The props that the rows in all sections have in common.
  const view = { character, editor, idPrefix: idPrefix ?? ownId };
  // Undefined while reading. Both editor and form are tested further down, so that the inputs
  // appear only when there is a draft to write to.
  const form = editor?.form;
  const { projectId } = character;
  // During editing a section is shown even if it is empty, as its fields could not be filled in
  // otherwise. While reading, one field with text is enough.
  const shows = (fields: readonly CharacterText[]) =>
    Boolean(form) || fields.some((field) => !isBlank(character[field]));
  // A section without a heading of its own: each field's label becomes its heading. For a hidden
  // section this yields false, which React renders as nothing.
  const band = (fields: readonly CharacterText[]) =>
    shows(fields) && (
      <section className={styles.band}>
        <FieldRows {...view} fields={fields} />
      </section>
    );
  // Makes no check of its own, so the caller must first test that there is content, or a bare
  // heading would appear.
  const titled = (key: string, content: ReactNode) => (
    <section className={classes(styles.band, styles.row)}>
      <h2>{t(key)}</h2>
      <div className={styles.groups}>{content}</div>
    </section>
  );
  // Sets fields side by side under a section heading, hence nested, which lowers their own
  // headings to the third level.
  const pair = (fields: readonly CharacterText[]) => (
    <div className={styles.pair}>
      <FieldRows {...view} fields={fields} nested />
    </div>
  );
  // Serves reading alone; during editing the custom field section gets the form's values instead.
  // Definitions for locations and those without a value are dropped here, so one remaining field
  // is enough to show the details section even if its standard fields are all blank.
  const customFields = readStoryBibleCustomFieldDefinitions(projectId).filter(
    ({ id, appliesTo }) => appliesTo !== 'location' && !isBlank(character.customFields[id]),
  );

  return (
    <div className={classes(styles.sheet, form && styles.written)}>
      {editor && form && (
        <>
          {areTagsEnabled && (
            <section className={styles.whole}>
              <TagAssignmentField
                owner={{ projectId, entityType: 'character', entityId: character.id }}
                value={form.tagEdit}
                onChange={(edit) => editor.update('tagEdit', edit ?? undefined)}
                disabled={editor.saving}
              />
            </section>
          )}
          <section className={styles.whole}>
            <CharacterProfileIdentityFields
              {...{ editor, projectId, documents, locations, mediaAssets }}
              idPrefix={view.idPrefix}
            />
          </section>
        </>
      )}
      {band(textsInBands('description'))}
      {band(textsInBands('traits'))}
      <section className={classes(styles.band, styles.row)}>
        <h2>{t('storyBible.fields.biography')}</h2>
        {editor && form ? (
          <BiographyEdit editor={editor} />
        ) : (
          <BiographyRead
            key={JSON.stringify([character.id, character.updatedAt, character.biography])}
            character={character}
          />
        )}
      </section>
      {shows(MOTIVATION) && titled('storyBible.sections.motivation', pair(MOTIVATION))}
      {band(textsInBands('arc'))}
      {shows(VOICE) && titled('storyBible.sections.povVoice', pair(VOICE))}
      {(shows([...DETAILS, ...SUPPORTING]) || customFields.length > 0) &&
        titled(
          'storyBible.characters.profileDetails',
          <>
            {shows(DETAILS) && pair(DETAILS)}
            {shows(SUPPORTING) && pair(SUPPORTING)}
            {editor && form ? (
              <>
                <CharacterProfileIdentityFields
                  pointers
                  {...{ editor, projectId, documents, locations, mediaAssets }}
                  idPrefix={view.idPrefix}
                />
                <fieldset disabled={editor.saving}>
                  <StoryBibleCustomFieldsSection
                    key={projectId}
                    projectId={projectId}
                    scope="character"
                    values={form.customFields}
                    onChange={(values) => editor.update('customFields', values)}
                  />
                </fieldset>
              </>
            ) : (
              customFields.length > 0 && (
                <div className={styles.pair}>
                  {customFields.map(({ id, label }) => (
                    <div key={id}>
                      <h3>{label}</h3>
                      <p>{String(character.customFields[id])}</p>
                    </div>
                  ))}
                </div>
              )
            )}
          </>,
        )}
      {band(textsInBands('notes'))}
    </div>
  );
}

interface FieldRowsProps {
  character: CharacterRecord;
  editor?: CharacterDraftEditor;
  idPrefix: string;
  fields: readonly CharacterText[];
  /** The section has a heading of its own, so the fields' headings are one level lower. */
  nested?: boolean;
}

/**
 * Turns field names into rows of heading and content. A row is a text while reading and an input
 * during editing, and the heading is the same in both, so the input's own label is hidden from
 * view but still passed on.
 */
function FieldRows({ character, editor, idPrefix, fields, nested }: FieldRowsProps) {
  const t = useTranslation();
  const Heading = nested ? 'h3' : 'h2';
  const form = editor?.form;
  return fields.map((field) => {
    // FieldRows repeats the test for single fields, since a section appears as soon as one of its
    // fields has text. With appearance filled in and personality blank, just the first gets a row.
    if (!form && isBlank(character[field])) return null;
    const label = t(storyBibleFieldLabel(field));
    // Falsy while reading, which selects the plain text below. The id must keep the form prefix,
    // hyphen, field name, because the profile focuses an invalid field by it.
    const control = form && {
      id: `${idPrefix}-${field}`,
      label,
      hideLabel: true,
      value: form[field],
      disabled: editor.saving,
      onChange: (text: string) => editor.update(field, text),
    };
    // The number of text rows for the field: 1 gives a single-line input, and 4 would give a text
    // area with rows set to 4.
    const lines = CHARACTER_FIELDS[field].control;
    // A sample of speech is marked up as a quotation, the other fields as paragraphs.
    const Text = field === 'dialogueSample' ? 'blockquote' : 'p';
    return (
      <div key={field} className={nested ? undefined : styles.row}>
        <Heading>{label}</Heading>
        {!control ? (
          <Text>{character[field]}</Text>
        ) : lines === 1 ? (
          <TextField {...control} />
        ) : (
          <TextArea {...control} rows={lines} className={styles.area} />
        )}
      </div>
    );
  });
}

function BiographyEdit({ editor }: { editor: CharacterDraftEditor }) {
  const t = useTranslation();
  // The biography can be disabled for a reason of its own as well as during a save. Changes go to
  // updateBiography rather than to the general update, because the editor keeps separate state for
  // this field, including the conflict and its confirmation shown in the notice.
  const { value, inputFormat, disabled, conflict, confirmed, setConfirmed } = editor.biography;
  return (
    <div className={styles.biography}>
      <BiographyField
        value={value}
        inputFormat={inputFormat}
        label={t('storyBible.fields.biography')}
        disabled={disabled || editor.saving}
        onChange={editor.updateBiography}
      />
      <EntityRichFieldNotice error="" {...{ conflict, confirmed }} onConfirm={setConfirmed} />
    </div>
  );
}

/**
 * Its key consists of the character's id, the time of the last update and the text, so a change in
 * any of them mounts it anew and the field below starts again from the saved biography. The parts
 * go through JSON.stringify, which keeps them apart, where plain joining could give two different
 * records the same key.
 */
function BiographyRead({ character }: { character: CharacterRecord }) {
  const t = useTranslation();
  const { id, projectId, manuscriptId, biography } = character;
  // The object names the field by type, key and owner; the stored text follows as a separate
  // argument.
  const field = useEntityRichField(
    { entityType: 'character', fieldKey: 'biography', entityId: id, projectId, manuscriptId },
    biography,
  );
  return (
    <div className={styles.reader}>
      <RichTextReader field={field} emptyText={t('storyBible.characters.noBiography')} />
    </div>
  );
}
