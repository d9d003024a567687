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

type Projects = readonly Pick<ProjectRecord, 'id'>[];

/** A key that identifies a list of projects. */
export const projectIdsOf = (projects: Projects): string => projects.map(({ id }) => id).join();

const listeners = new Set<(counts: StoryBibleCounts, projectIds: string) => void>();
let running: { projectIds: string; count: Promise<StoryBibleCounts> } | null = null;

/** Subscribes to the results of all counts, whoever started them. Returns the function that unsubscribes. */
export function onStoryBibleCounted(listener: (counts: StoryBibleCounts, projectIds: string) => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/**
 * Counts the characters and locations of every project; one failed request fails the whole count. Calls during a count
 * of the same projects share its result.
 */
export function loadWorkspaceStoryBibleCounts(projects: Projects): Promise<StoryBibleCounts> {
  const projectIds = projectIdsOf(projects);
  if (running?.projectIds === projectIds) return running.count;
  const own = { projectIds, count: countStoryBible(projects) };
  running = own;
  const end = () => {
    if (running === own) running = null;
  };
  own.count.then((counts) => {
    end();
    for (const listener of listeners) listener(counts, projectIds);
  }, end);
  return own.count;
}

async function countStoryBible(projects: Projects): Promise<StoryBibleCounts> {
  if (projects.length === 0) return EMPTY_STORY_BIBLE_COUNTS;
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
