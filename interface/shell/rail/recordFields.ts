import type { LocationRecord } from '../../../shared/records';
import type { Translator } from '../../i18n';
import type { StoryRecords } from '../../session/storyLists';
import type { StoryDetail } from './storyRecord';

const LONGEST_ITEM_DESCRIPTION = 1200;

/** The fields that the quick view shows for each type: the key of the label, and the record's field if it differs. */
const FIELDS: {
  [Type in keyof StoryRecords]: (string | [label: string, field: keyof StoryRecords[Type]])[];
} = {
  character: [
    ...['role', 'aliases', 'tags', 'description', 'appearance', 'personality', 'biography', 'goals', 'fears'],
    ...['flaws', 'arc', 'povNotes', 'homeLocation'],
  ],
  location: [
    ['type', 'locationType'],
    ...['parentLocation', 'tags', 'description', 'atmosphere', 'rules', 'storyFunction'],
  ],
  timeline_event: [
    ['when', 'eventDate'],
    ...['era', 'importance'],
    ['type', 'eventType'],
    ...['tags', 'description', 'cause', 'outcome', 'publicVersion', 'trueVersion'],
  ],
  item: [['type', 'category'], 'description'],
  organization: [['type', 'organizationType'], 'purpose', 'leader', 'members', 'resources'],
  secret: ['description', 'revealPoint', 'knownBy', 'hiddenFrom'],
};

/** The fields that the author filled in. */
export function filledFields(
  detail: StoryDetail,
  manuscriptId: string | null,
  t: Translator,
): { key: string; value: string }[] {
  const values: Record<string, unknown> = { ...detail.record, ...readableValues(detail, manuscriptId, t) };
  return FIELDS[detail.type]
    .map((entry) => {
      const [key, field] = typeof entry === 'string' ? [entry, entry] : entry;
      return { key, value: String(values[field] ?? '').trim() };
    })
    .filter(({ value }) => value !== '');
}

/** Readable texts for fields that contain an id or a key. */
function readableValues(
  { type, record, locations }: StoryDetail,
  manuscriptId: string | null,
  t: Translator,
) {
  /** Undefined for a location of another book. */
  const locationName = (id: string | null) =>
    locations.find(
      (location: LocationRecord) =>
        location.id === id && (location.manuscriptId === null || location.manuscriptId === manuscriptId),
    )?.name;
  if (type === 'character')
    return { role: t(`storyBible.roles.${record.role}`), homeLocation: locationName(record.homeLocationId) };
  if (type === 'location')
    return {
      locationType: t(`storyBible.locationTypes.${record.locationType}`),
      parentLocation: locationName(record.parentLocationId),
    };
  return type === 'item' ? { description: record.description.slice(0, LONGEST_ITEM_DESCRIPTION) } : {};
}
