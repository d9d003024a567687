import { useStoryList } from '../../session/storyLists';

/** Everything of a project that the characters page shows. */
export function useCharacterLists(projectId: string) {
  // The host answers one after another, and the characters are the longest by far.
  const locations = useStoryList('location', projectId);
  const media = useStoryList('media', projectId);
  const characters = useStoryList('character', projectId);
  const needed = [characters, locations, media];
  const isReady = needed.every(({ value }) => value !== undefined);
  // The page opens without them.
  const links = useStoryList('link', isReady ? projectId : null);
  const all = [...needed, links];
  return {
    characters: characters.value ?? NOTHING,
    locations: locations.value ?? NOTHING,
    mediaAssets: media.value ?? NOTHING,
    /** undefined until they have been read. */
    links: links.value,
    isReady,
    /** Editing starts from what is stored, never from what was shown before. */
    isFresh: needed.every(({ isFresh }) => isFresh),
    hasFailed: all.some(({ isFresh, hasFailed }) => hasFailed && !isFresh),
    reload: async () => {
      await Promise.all(all.map((list) => list.reload()));
    },
  };
}

const NOTHING: never[] = [];
