/** The fields that a new location and an edited one have in common. */
import type { KeyboardEvent, ReactNode } from 'react';
import { useTranslation } from '../../i18n';
import { Select, TextArea, TextField } from '../../ui';
import { TagAssignmentField } from '../tags';
import styles from './LocationFields.module.css';
import { locationTypeOptions } from './LocationType';
import type { LocationForm } from './locationForm';

interface LocationFieldsProps {
  form: LocationForm;
  update<Field extends keyof LocationForm>(field: Field, value: LocationForm[Field]): void;
}

/** The location's name and type. */
export function LocationIdentityFields({
  form,
  update,
  nameWarning,
  onNameLeft,
  onNameKey,
}: LocationFieldsProps & {
  nameWarning?: ReactNode;
  onNameLeft?(): void;
  onNameKey?(event: KeyboardEvent): void;
}) {
  const t = useTranslation();
  return (
    <>
      <TextField
        label={t('storyBible.shared.name')}
        value={form.name}
        onChange={(name) => update('name', name)}
        onBlur={onNameLeft}
        onKeyDown={onNameKey}
        hint={nameWarning && <span className={styles.warning}>{nameWarning}</span>}
      />
      <Select
        label={t('storyBible.shared.type')}
        value={form.locationType}
        options={locationTypeOptions(t)}
        onChange={(type) => update('locationType', type)}
      />
      {form.locationType === 'custom' && (
        <TextField
          label={t('storyBible.locations.customType')}
          placeholder={t('storyBible.locations.customTypePlaceholder')}
          value={form.customTypeLabel}
          onChange={(label) => update('customTypeLabel', label)}
        />
      )}
    </>
  );
}

/** The location's aliases, tags and longer texts. */
export function LocationWritingFields({
  form,
  update,
  projectId,
  locationId,
  descriptionRows = 4,
}: LocationFieldsProps & { projectId: string; locationId: string | null; descriptionRows?: number }) {
  const t = useTranslation();
  const areas = [
    ['description', 'storyBible.shared.description'],
    ['atmosphere', 'storyBible.sections.atmosphere'],
    ['rules', 'storyBible.sections.rules'],
  ] as const;
  return (
    <>
      <TextField
        label={t('storyBible.locations.aliases')}
        placeholder={t('storyBible.locations.aliasesPlaceholder')}
        value={form.aliases}
        onChange={(aliases) => update('aliases', aliases)}
      />
      <TagAssignmentField
        owner={{ projectId, entityType: 'location', entityId: locationId }}
        value={form.tagEdit}
        onChange={(edit) => update('tagEdit', edit ?? undefined)}
      />
      {areas.map(([field, label]) => (
        <TextArea
          key={field}
          label={t(label)}
          placeholder={t(`storyBible.locations.${field}Placeholder`)}
          rows={field === 'description' ? descriptionRows : 4}
          value={form[field]}
          onChange={(text) => update(field, text)}
          className={styles.wide}
        />
      ))}
    </>
  );
}
