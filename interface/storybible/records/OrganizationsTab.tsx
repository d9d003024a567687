/*
 * Describes organizations to the generic `StoryListTab`: how to list, save, create and delete
 * them, and how a record becomes a form and back. The tab component only passes this description
 * on together with its own properties. Saving and creating share one function, which brings the
 * reply into the shape the tab expects.
 */
import { Building2 } from 'lucide-react';
import type { OrganizationRecord, OrganizationSaveInput } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { storyList } from '../../session/storyLists';
import { TextArea, TextField } from '../../ui';
import { RecordRichField } from './RecordRichField';
import styles from './records.module.css';
import {
  type StoryFormProps,
  type StoryListKind,
  StoryListTab,
  type StoryListTabProperties,
} from './StoryListTab';

/** `manuscriptId` is "" for an organization that all books share. */
type OrganizationForm = Record<
  'manuscriptId' | 'name' | 'organizationType' | 'purpose' | 'leader' | 'members' | 'resources',
  string
>;

/**
 * Used both in `kind` and in the form, so that the two always name the same rich-text field.
 */
const PURPOSE = { entityType: 'organization', fieldKey: 'purpose' } as const;

/**
 * `save` and `OrganizationFields` are declared further down; this works because function
 * declarations are hoisted.
 */
const kind: StoryListKind<OrganizationRecord, OrganizationForm> = {
  entityType: 'organization',
  icon: Building2,
  richField: PURPOSE,
  nameField: 'name',
  // Picks the fields one by one, so that ids and custom fields stay out of the form. A null book
  // becomes "", as every form value is a string.
  formOf: ({ manuscriptId, name, organizationType, purpose, leader, members, resources }) => ({
    ...{ name, organizationType, purpose, leader, members, resources },
    manuscriptId: manuscriptId ?? '',
  }),
  list: (projectId) => storyList('organization', projectId),
  // Turns "" back into null for the book. The id, project and custom fields come from the record,
  // since the form doesn't hold them.
  save: ({ id, projectId, customFields }, form, richField) =>
    save({ ...form, manuscriptId: form.manuscriptId || null, id, projectId, customFields, richField }),
  // Passes no id, unlike `save` above; the other fields are left out too.
  create: (projectId, manuscriptId, name) => save({ projectId, manuscriptId, name }),
  remove: (organizationId) => window.lorewick.organizations.delete({ organizationId }),
  Form: OrganizationFields,
};

/**
 * Returns the saved record together with the list from the same reply.
 */
async function save(input: OrganizationSaveInput) {
  const { organization, organizations } = await window.lorewick.organizations.save(input);
  return { record: organization, records: organizations };
}

export const OrganizationsTab = (properties: StoryListTabProperties) => (
  <StoryListTab {...properties} kind={kind} />
);

/**
 * Has no inputs for `name` and `manuscriptId`, although both are part of the form. An edit of the
 * purpose goes into the form as plain text, while `RecordRichField` handles the formatted text.
 */
function OrganizationFields({
  record,
  editing,
  bind,
  labelled,
  onBlur,
  onDiscard,
}: StoryFormProps<OrganizationRecord, OrganizationForm>) {
  const t = useTranslation();
  return (
    <>
      <div className={styles.pair}>
        <TextField {...bind('organizationType')} label={t('storyBible.shared.type')} />
        <TextField {...labelled('leader')} />
      </div>
      <RecordRichField
        {...{ editing, onBlur, onDiscard }}
        field={PURPOSE}
        plain={record.purpose}
        label={t('storyBible.richText.purpose')}
        onChange={(text) => editing.update({ purpose: text })}
      />
      <div className={styles.pair}>
        <TextArea {...labelled('members')} />
        <TextArea {...labelled('resources')} />
      </div>
    </>
  );
}
