import { getManuscriptDocumentIds } from '../../../shared/books/bookStory';
import type {
  CharacterRole,
  CharacterStoryStatus,
  DocumentRecord,
  LocationRecord,
  MediaAssetRecord,
} from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { TextField } from '../../ui';
import { BookSelect } from './BookSelect';
import { ColorSwatches } from './ColorSwatches';
import styles from './fields.module.css';
import { PointerSelect } from './PointerSelect';
import { StatusSelect } from './StatusSelect';
import { StoryBiblePortraitPicker } from './StoryBiblePortraitPicker';
import { byName, manuscriptDocuments } from './sorting';

/** The part of a character's form that `CharacterProfileIdentityFields` edits; "" stands for none. */
interface IdentityForm {
  name: string;
  role: CharacterRole;
  storyStatus: CharacterStoryStatus;
  manuscriptId: string;
  aliases: string;
  color: string;
  portraitMediaId: string;
  homeLocationId: string;
  firstAppearanceDocId: string;
  lastAppearanceDocId: string;
}

/** The draft of a character, as far as this view needs it. */
export interface CharacterIdentityEditor {
  /** Absent while this character is not being edited. */
  form?: IdentityForm | null;
  saving: boolean;
  update(field: keyof IdentityForm, value: string): void;
}

interface CharacterProfileIdentityFieldsProps {
  editor: CharacterIdentityEditor;
  projectId: string;
  /** Inputs have the id "prefix-field", by which the profile finds and focuses an invalid one. */
  idPrefix: string;
  documents: readonly DocumentRecord[];
  locations: readonly LocationRecord[];
  mediaAssets?: readonly MediaAssetRecord[];
  /** Shows home and appearances instead of name, role, portrait and so on. */
  pointers?: boolean;
}

/** Edits a character's name, role, portrait and so on, or with `pointers` its home and first and last appearance. */
export function CharacterProfileIdentityFields({ pointers, ...view }: CharacterProfileIdentityFieldsProps) {
  const { form } = view.editor;
  if (!form) return null;
  const Fields = pointers ? PointerFields : IdentityFields;
  return (
    <fieldset disabled={view.editor.saving} className={styles.group}>
      <Fields {...view} form={form} />
    </fieldset>
  );
}

type FieldsProps = Omit<CharacterProfileIdentityFieldsProps, 'pointers'> & { form: IdentityForm };

/** Returns a function with the properties that bind an input to a field of the form. */
const binding = ({ form, editor, idPrefix }: FieldsProps) =>
  function bind<Field extends keyof IdentityForm>(field: Field) {
    return {
      id: `${idPrefix}-${field}`,
      value: form[field],
      onChange: (value: string) => editor.update(field, value),
    };
  };

function IdentityFields(view: FieldsProps) {
  const t = useTranslation();
  const { form, editor, projectId, documents, mediaAssets } = view;
  const bind = binding(view);
  return (
    <>
      <h2 className={styles.heading}>{t('storyBible.characters.basicInformation')}</h2>
      <div className={styles.identity}>
        <StoryBiblePortraitPicker
          {...{ projectId, mediaAssets }}
          label={t('storyBible.characters.portraitLabel')}
          name={form.name || t('storyBible.characters.untitled')}
          color={form.color}
          mediaId={form.portraitMediaId}
          size={128}
          onChange={(id) => editor.update('portraitMediaId', id ?? '')}
        />
        <div className={styles.columns}>
          <TextField {...bind('name')} label={t('storyBible.shared.name')} />
          <StatusSelect {...bind('role')} list="role" />
          <StatusSelect {...bind('storyStatus')} list="storyStatus" />
          <BookSelect
            {...bind('manuscriptId')}
            label={t('storyBible.characters.scopeLabel')}
            documents={documents}
          />
          <TextField
            {...bind('aliases')}
            label={t('storyBible.fields.aliases')}
            placeholder={t('storyBible.characters.aliasesPlaceholder')}
            className={styles.wide}
          />
          <ColorSwatches value={form.color} onChange={(color) => editor.update('color', color)} />
        </div>
      </div>
    </>
  );
}

function PointerFields(view: FieldsProps) {
  const t = useTranslation();
  const { form, documents, locations } = view;
  const bind = binding(view);
  const homes = locations.filter(({ manuscriptId }) => (manuscriptId ?? '') === form.manuscriptId);
  const inBook = new Set(form.manuscriptId ? getManuscriptDocumentIds(form.manuscriptId, documents) : []);
  const appearances = {
    offered: manuscriptDocuments(documents.filter(({ id }) => inBook.has(id))).map(({ id, title }) => ({
      id,
      label: title,
    })),
    noneLabel: t('storyBible.shared.notSet'),
    nameOf: (id: string) => documents.find((document) => document.id === id)?.title,
  };
  return (
    <div className={styles.pointers}>
      <PointerSelect
        {...bind('homeLocationId')}
        label={t('storyBible.fields.homeLocation')}
        offered={homes.sort(byName).map(({ id, name }) => ({ id, label: name }))}
        nameOf={(id) => locations.find((place) => place.id === id)?.name}
      />
      <PointerSelect
        {...bind('firstAppearanceDocId')}
        {...appearances}
        label={t('storyBible.fields.firstAppearance')}
      />
      <PointerSelect
        {...bind('lastAppearanceDocId')}
        {...appearances}
        label={t('storyBible.fields.lastAppearance')}
      />
    </div>
  );
}
