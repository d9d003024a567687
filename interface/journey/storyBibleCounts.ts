import type { ProjectRecord } from '../../shared/records';

export interface StoryBibleCounts {
  characterCount: number;
  locationCount: number;
  charactersByProject: Record<string, number>;
  locationsByProject: Record<string, number>;
}

export const EMPTY_STORY_BIBLE_COUNTS: StoryBibleCounts = {
  characterCount: 0,
  locationCount: 0,
  charactersByProject: {},
  locationsByProject: {},
};

/** Counts the characters and locations of every project; one failed request fails the whole count. */
export async function loadWorkspaceStoryBibleCounts(
  projects: readonly ProjectRecord[],
): Promise<StoryBibleCounts> {
  const { characters, locations } = window.lorewick;
  const counts = await Promise.all(
    projects.map(async ({ id }) => {
      const lists = await Promise.all([characters.list(id), locations.list(id)]);
      return { id, characters: lists[0].length, locations: lists[1].length };
    }),
  );
  const total = (kind: 'characters' | 'locations') => counts.reduce((sum, count) => sum + count[kind], 0);
  const byProject = (kind: 'characters' | 'locations') =>
    Object.fromEntries(counts.map((count) => [count.id, count[kind]]));
  return {
    characterCount: total('characters'),
    locationCount: total('locations'),
    charactersByProject: byProject('characters'),
    locationsByProject: byProject('locations'),
  };
}
