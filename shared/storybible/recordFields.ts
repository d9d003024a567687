/**
 * The fields of characters and places, in the order of the forms. Saving, forms, profiles and printed sheets use these
 * tables. A new field also needs a database column, a line in the record's type and its texts.
 */
import type { CharacterRecord, LocationRecord } from '../records';

/** A section of a character's profile. */
type Band =
  | 'description'
  | 'traits'
  | 'background'
  | 'motivation'
  | 'arc'
  | 'voice'
  | 'details'
  | 'supporting'
  | 'notes';

export interface StoryField {
  /** For a text, the number of lines of its input field. For other fields, what the author chooses from. */
  control: number | 'status' | 'location' | 'document' | 'events';
  /** The field's group in the form. Fields without one come before the groups. */
  group?: string;
  /** The input field is as wide as its group. */
  wide?: true;
  band?: Band;
}

export const CHARACTER_FIELDS = {
  aliases: { control: 1 },
  tags: { control: 1 },
  description: { control: 4, band: 'description' },
  appearance: { control: 3, band: 'traits' },
  personality: { control: 3, band: 'traits' },
  biography: { control: 3, band: 'background' },
  age: { control: 1, band: 'details', group: 'identityStatus' },
  gender: { control: 1, band: 'details', group: 'identityStatus' },
  pronouns: { control: 1, band: 'details', group: 'identityStatus' },
  occupation: { control: 1, band: 'details', group: 'identityStatus' },
  affiliation: { control: 1, band: 'details', group: 'identityStatus' },
  storyStatus: { control: 'status', group: 'identityStatus' },
  goals: { control: 3, band: 'motivation' },
  fears: { control: 3, band: 'motivation' },
  flaws: { control: 3, band: 'motivation' },
  need: { control: 3, band: 'motivation', group: 'motivationStack', wide: true },
  wound: { control: 3, band: 'motivation', group: 'motivationStack' },
  lie: { control: 3, band: 'motivation', group: 'motivationStack' },
  arc: { control: 4, band: 'arc' },
  povNotes: { control: 4, band: 'voice' },
  dialogueSample: { control: 3, band: 'voice', group: 'writingReference', wide: true },
  homeLocationId: { control: 'location', group: 'worldContinuity' },
  languagesCulture: { control: 1, band: 'details', group: 'worldContinuity' },
  firstAppearanceDocId: { control: 'document', group: 'worldContinuity' },
  lastAppearanceDocId: { control: 'document', group: 'worldContinuity' },
  strengths: { control: 3, band: 'supporting', group: 'motivationStack' },
  mannerisms: { control: 3, band: 'supporting', group: 'writingReference' },
  wardrobe: { control: 3, band: 'supporting', group: 'writingReference' },
  secrets: { control: 3, band: 'supporting', group: 'motivationStack' },
  continuityNotes: { control: 3, band: 'notes', group: 'worldContinuity', wide: true },
} as const satisfies Partial<Record<keyof CharacterRecord, StoryField>>;

export const LOCATION_FIELDS = {
  tags: { control: 1 },
  description: { control: 4 },
  atmosphere: { control: 4 },
  rules: { control: 4 },
  scale: { control: 1, group: 'placeIdentity' },
  population: { control: 1, group: 'placeIdentity' },
  climateTerrain: { control: 1, group: 'placeIdentity' },
  timeOfDayMood: { control: 1, group: 'placeIdentity' },
  placeStatus: { control: 'status', group: 'placeIdentity' },
  mapCoordinates: { control: 1, group: 'placeIdentity' },
  storyFunction: { control: 1, group: 'storyFunction', wide: true },
  threats: { control: 3, group: 'storyFunction' },
  accessRequirements: { control: 3, group: 'storyFunction' },
  rulerFaction: { control: 1, group: 'worldbuilding' },
  economy: { control: 1, group: 'worldbuilding' },
  pointsOfInterest: { control: 3, group: 'worldbuilding', wide: true },
  interiorLayout: { control: 3, group: 'worldbuilding', wide: true },
  realWorldInspiration: { control: 1, group: 'worldbuilding', wide: true },
  timelineEventIds: { control: 'events', group: 'worldbuilding', wide: true },
  continuityNotes: { control: 3, group: 'worldbuilding', wide: true },
} as const satisfies Partial<Record<keyof LocationRecord, StoryField>>;

type TextOf<Fields> = {
  [Name in keyof Fields]: Fields[Name] extends { control: number } ? Name : never;
}[keyof Fields];
export type CharacterText = TextOf<typeof CHARACTER_FIELDS>;
type LocationText = TextOf<typeof LOCATION_FIELDS>;

const textsIn = (fields: Record<string, StoryField>) =>
  Object.keys(fields).filter((name) => typeof fields[name]?.control === 'number');

export const CHARACTER_TEXTS = textsIn(CHARACTER_FIELDS) as CharacterText[];
export const LOCATION_TEXTS = textsIn(LOCATION_FIELDS) as LocationText[];

/** The text fields in the given sections of a character's profile. */
export const textsInBands = (...bands: Band[]): CharacterText[] =>
  CHARACTER_TEXTS.filter((name) => {
    const { band }: StoryField = CHARACTER_FIELDS[name];
    return band !== undefined && bands.includes(band);
  });

export const noTexts = <Name extends string>(names: readonly Name[]): Record<Name, string> =>
  Object.fromEntries(names.map((name) => [name, ''])) as Record<Name, string>;

/** The role and the empty text fields with which a new character begins. */
export const blankCharacter = { role: 'supporting', ...noTexts(CHARACTER_TEXTS) } as const;
