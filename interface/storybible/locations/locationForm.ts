import type { LocationRecord, LocationSaveInput, TagAssignmentEdit } from '../../../shared/records';
import { LOCATION_TEXTS, noTexts } from '../../../shared/storybible/recordFields';

type Stamps = 'id' | 'projectId' | 'createdAt' | 'updatedAt';
type Pointers = 'manuscriptId' | 'parentLocationId' | 'imageMediaId';

/** A location as the author edits it; "" stands for no book, no parent and no image. */
export interface LocationForm extends Omit<LocationRecord, Stamps | Pointers>, Record<Pointers, string> {
  /** The author's name for the type, if that is "custom". */
  customTypeLabel: string;
  /** Separated by commas. */
  aliases: string;
  tagEdit?: TagAssignmentEdit;
}

// Aliases and the custom type's name are stored in `customFields`. All other keys there are ids of custom fields.
const ALIASES = 'aliases';
const TYPE_LABEL = 'locationTypeLabel';

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export const aliasesText = ({ customFields }: LocationRecord): string => textOf(customFields[ALIASES]);
export const customTypeLabel = ({ customFields }: LocationRecord): string => textOf(customFields[TYPE_LABEL]);

export const createEmptyLocationForm = (color: string): LocationForm => ({
  ...noTexts(LOCATION_TEXTS),
  name: '',
  locationType: 'other',
  customTypeLabel: '',
  aliases: '',
  parentLocationId: '',
  manuscriptId: '',
  color,
  imageMediaId: '',
  placeStatus: 'intact',
  timelineEventIds: [],
  customFields: {},
});

export function locationFormFromRecord(record: LocationRecord): LocationForm {
  const { id, projectId, createdAt, updatedAt, ...fields } = structuredClone(record);
  return {
    ...fields,
    manuscriptId: fields.manuscriptId ?? '',
    parentLocationId: fields.parentLocationId ?? '',
    imageMediaId: fields.imageMediaId ?? '',
    customTypeLabel: customTypeLabel(record),
    aliases: aliasesText(record),
  };
}

/** What a save of the form sends; `id` is absent for a new location. */
export function locationSaveInputFromForm(
  projectId: string,
  form: LocationForm,
  id?: string,
): LocationSaveInput {
  const { customTypeLabel, aliases, ...fields } = form;
  return {
    ...fields,
    id,
    projectId,
    manuscriptId: form.manuscriptId || null,
    parentLocationId: form.parentLocationId || null,
    imageMediaId: form.imageMediaId || null,
    customFields: {
      ...form.customFields,
      [ALIASES]: aliases,
      [TYPE_LABEL]: form.locationType === 'custom' ? customTypeLabel : '',
    },
  };
}

/** Whether a save of the form would change anything. */
export function locationFormsDiffer(baseline: LocationForm, form: LocationForm): boolean {
  if (form.tagEdit) return true;
  const { customFields: stored, ...fields } = baseline;
  const names = Object.keys(fields) as (keyof typeof fields)[];
  return (
    names.some((name) => JSON.stringify(fields[name]) !== JSON.stringify(form[name])) ||
    // A custom field that was emptied is stored as "", which differs from one that never had a value.
    [...Object.keys(stored), ...Object.keys(form.customFields)].some(
      (key) => stored[key] !== form.customFields[key],
    )
  );
}
