/**
 * What the author writes about characters and places, each field once and in order: what is saved, shown, printed and
 * edited follows from here. A new field also needs its column, its line in the record's type and its texts.
 */
import type { CharacterRecord, LocationRecord } from '../records';

/** The parts of a character's profile and of the printed sheet. */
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
  /** How many lines a text has while it is written, or what the field is chosen from. */
  control: number | 'status' | 'location' | 'document' | 'events';
  /** The group of the form. Without one the field stands above the groups. */
  group?: string;
  /** Takes the whole width of its group. */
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

/** What stands in these parts of a character's profile. */
export const textsInBands = (...bands: Band[]): CharacterText[] =>
  CHARACTER_TEXTS.filter((name) => {
    const { band }: StoryField = CHARACTER_FIELDS[name];
    return band !== undefined && bands.includes(band);
  });

export const noTexts = <Name extends string>(names: readonly Name[]): Record<Name, string> =>
  Object.fromEntries(names.map((name) => [name, ''])) as Record<Name, string>;

/** What the save of a character must name, as it stands when the author has only given a name. */
export const blankCharacter = { role: 'supporting', ...noTexts(CHARACTER_TEXTS) } as const;
