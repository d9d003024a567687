import type {
  CharacterRecord,
  LinkRecord,
  LocationRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../../../shared/records';

interface CharactersAndLocations {
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
}

interface WholeStory extends CharactersAndLocations {
  timelineEvents: readonly TimelineEventRecord[];
  secrets: readonly SecretRecord[];
  organizations: readonly OrganizationRecord[];
  links: readonly LinkRecord[];
}

/** The exported records of a story: version 2 contains all but items, version 1 only characters and locations. */
export type StoryBibleExportBundle = { exportedAt: string } & (
  | ({ version: 1 } & CharactersAndLocations)
  | ({ version: 2 } & WholeStory)
);

const now = () => new Date().toISOString();

export const buildStoryBibleExportBundle = (
  characters: readonly CharacterRecord[],
  locations: readonly LocationRecord[],
): StoryBibleExportBundle => ({ version: 1, exportedAt: now(), characters, locations });

export const buildStoryBibleExportBundleV2 = (story: WholeStory): StoryBibleExportBundle => ({
  version: 2,
  exportedAt: now(),
  ...story,
});
