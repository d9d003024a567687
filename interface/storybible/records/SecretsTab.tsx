/*
 * Plugs the secrets of a project into the shared list-and-form tab. The `kind` object supplies
 * what differs from other records: where the list comes from, how a record becomes text fields and
 * back again, and which fields the form draws. Edits and new secrets both pass through the `save`
 * helper, which reshapes the host's answer into the record and list that the shared editing code
 * expects.
 */
import { EyeOff } from 'lucide-react';
import type { SecretRecord, SecretSaveInput } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { storyList } from '../../session/storyLists';
import { TextArea, TextField } from '../../ui';
import styles from './records.module.css';
import {
  type StoryFormProps,
  type StoryListKind,
  StoryListTab,
  type StoryListTabProperties,
} from './StoryListTab';

/** `manuscriptId` is "" for a secret that all books share. */
type SecretForm = Record<
  'manuscriptId' | 'title' | 'description' | 'revealPoint' | 'knownBy' | 'hiddenFrom',
  string
>;

const kind: StoryListKind<SecretRecord, SecretForm> = {
  entityType: 'secret',
  icon: EyeOff,
  nameField: 'title',
  formOf: ({ manuscriptId, title, description, revealPoint, knownBy, hiddenFrom }) => ({
    ...{ title, description, revealPoint, knownBy, hiddenFrom },
    manuscriptId: manuscriptId ?? '',
  }),
  list: (projectId) => storyList('secret', projectId),
  // Reverses `formOf`: a scope of "" goes back to null, while "tide" stays "tide". `id` and
  // `customFields` come from the record because the form holds neither.
  save: ({ id, projectId, customFields }, form) =>
    save({ ...form, manuscriptId: form.manuscriptId || null, id, projectId, customFields }),
  create: (projectId, manuscriptId, title) => save({ projectId, manuscriptId, title, description: '' }),
  remove: (secretId) => window.lorewick.secrets.delete({ secretId }),
  Form: SecretFields,
};

async function save(input: SecretSaveInput) {
  const { secret, secrets } = await window.lorewick.secrets.save(input);
  return { record: secret, records: secrets };
}

export const SecretsTab = (properties: StoryListTabProperties) => (
  <StoryListTab {...properties} kind={kind} />
);

function SecretFields({ bind, labelled }: StoryFormProps<SecretRecord, SecretForm>) {
  const t = useTranslation();
  return (
    <>
      <TextArea {...bind('description')} label={t('storyBible.shared.description')} rows={4} />
      <div className={styles.pair}>
        <TextField {...labelled('revealPoint')} />
        <TextField {...labelled('knownBy')} />
      </div>
      <TextField {...labelled('hiddenFrom')} />
    </>
  );
}
