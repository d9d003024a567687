/*
 * Keeps the pinned characters and locations of all projects in one JSON object in `localStorage`,
 * keyed by project id. Reading tolerates anything: broken or unexpected content turns into empty
 * lists. A toggle reads the whole store again, changes one list and writes everything back, so
 * entries of other projects are preserved.
 */
import type { LocationRecord } from '../../shared/records';
import { compareTexts } from './fields/sorting';

/** The ids of a project's pinned records, in the order of pinning. Lists show pinned records first. */
export interface StoryBiblePins {
  characters: string[];
  locations: string[];
}

/** The key in `localStorage`. Backups of the author's preferences include it. */
export const PINS_KEY = 'lorewick-story-bible-pins';

/**
 * Arrays need their own check, because `typeof []` is "object" too.
 */
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function readStore(): Record<string, unknown> {
  try {
    // A missing key becomes an empty text, which `JSON.parse` rejects, so it ends in the `catch`
    // like broken JSON.
    const stored: unknown = JSON.parse(localStorage.getItem(PINS_KEY) ?? '');
    return isObject(stored) ? stored : {};
  } catch {
    return {};
  }
}

/**
 * Drops duplicates but keeps the first of each, so the order of pinning stays.
 */
const idsIn = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.filter((id) => typeof id === 'string' && id !== ''))] : [];

function normalizePins(entry: unknown): StoryBiblePins {
  const { characters, locations } = isObject(entry) ? entry : {};
  return { characters: idsIn(characters), locations: idsIn(locations) };
}

/**
 * `hasOwn` keeps an id such as "constructor" from finding a property that the object inherits.
 */
const pinsIn = (store: Record<string, unknown>, projectId: string): StoryBiblePins =>
  normalizePins(Object.hasOwn(store, projectId) ? store[projectId] : null);

export const readPinnedEntities = (projectId: string): StoryBiblePins => pinsIn(readStore(), projectId);

/** Pins a record, or unpins it. Throws when the storage is full. */
function toggle(kind: keyof StoryBiblePins, projectId: string, id: string): StoryBiblePins {
  const store = readStore();
  const pins = pinsIn(store, projectId);
  const others = pins[kind].filter((pinned) => pinned !== id);
  // If filtering made the list shorter, the id was pinned and is now gone; otherwise it goes to
  // the end.
  const changed = { ...pins, [kind]: others.length < pins[kind].length ? others : [...others, id] };
  localStorage.setItem(PINS_KEY, JSON.stringify({ ...store, [projectId]: changed }));
  return changed;
}

export const togglePinnedCharacter = (projectId: string, characterId: string): StoryBiblePins =>
  toggle('characters', projectId, characterId);
export const togglePinnedLocation = (projectId: string, locationId: string): StoryBiblePins =>
  toggle('locations', projectId, locationId);

/**
 * With only `left` pinned this gives 0 - 1 = -1, so `left` comes first. If both or neither are
 * pinned, the difference is 0 and the names decide, not the order of pinning.
 */
export const comparePinnedLocations = (
  pinnedIds: readonly string[],
  left: LocationRecord,
  right: LocationRecord,
): number =>
  Number(pinnedIds.includes(right.id)) - Number(pinnedIds.includes(left.id)) ||
  compareTexts(left.name, right.name);
