import type {
  CharacterRecord,
  LinkRecord,
  LocationRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../../../shared/records';

interface People {
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
}

interface WholeStory extends People {
  timelineEvents: readonly TimelineEventRecord[];
  secrets: readonly SecretRecord[];
  organizations: readonly OrganizationRecord[];
  links: readonly LinkRecord[];
}

/** The records of a story in one file: people and places, or everything. */
export type StoryBibleExportBundle = { exportedAt: string } & (
  | ({ version: 1 } & People)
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
