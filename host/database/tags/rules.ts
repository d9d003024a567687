import { TAG_COLOR_KEYS, type TagColorKey } from '../../../shared/records/enumerations';
import type { TagEntityType } from '../../../shared/records/tags';

/** The types of records that can have tags, and their tables. */
export const TAG_ENTITY_TABLES: Readonly<Record<TagEntityType, string>> = {
  document: 'documents',
  character: 'characters',
  location: 'locations',
  timeline_event: 'timeline_events',
  item: 'items',
  organization: 'organizations',
  secret: 'secrets',
  author: 'authors',
  reference: 'reference_entries',
};
export const TAG_ENTITY_TYPES = Object.keys(TAG_ENTITY_TABLES) as TagEntityType[];

/** The types of records whose tags can be edited with a `TagAssignmentEdit`. */
export const ASSIGNMENT_TYPES: readonly TagEntityType[] = [
  'document',
  'character',
  'location',
  'timeline_event',
  'item',
  'organization',
  'secret',
];

const LONGEST_ID = 256;
const MOST_ASSIGNMENTS = 1000;

const isIdText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '' && value.length <= LONGEST_ID;

/** Validates an id, whether that of a tag, a record or a project. */
export function tagId(value: unknown): string {
  if (!isIdText(value) || [...value].some((character) => character < ' ')) throw new Error('TAGS_INVALID_ID');
  return value;
}

export function tagColor(value: unknown): TagColorKey {
  const color = TAG_COLOR_KEYS.find((key) => key === value);
  if (!color) throw new Error('TAGS_INVALID_COLOR');
  return color;
}

export function tagEntityType(value: unknown): TagEntityType {
  const type = TAG_ENTITY_TYPES.find((kind) => kind === value);
  if (!type) throw new Error('TAGS_INVALID_ENTITY_TYPE');
  return type;
}

/** Validates the list of tag ids in an edit, and returns it sorted. */
export function assignmentIds(value: unknown): string[] {
  if (
    !Array.isArray(value) ||
    value.length > MOST_ASSIGNMENTS ||
    !value.every(isIdText) ||
    new Set(value).size !== value.length
  ) {
    throw new Error('TAGS_ASSIGNMENT_INVALID');
  }
  return [...value].sort();
}

export function sameTagIds(one: readonly string[], other: readonly string[]): boolean {
  const sorted = [...other].sort();
  return one.length === other.length && [...one].sort().every((id, index) => id === sorted[index]);
}
