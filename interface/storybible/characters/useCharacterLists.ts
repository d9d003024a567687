import { useStoryList } from '../../session/storyLists';

/** Loads everything that the characters page shows. */
export function useCharacterLists(projectId: string) {
  // The characters are requested last: usually the longest list, they would delay the others.
  const locations = useStoryList('location', projectId);
  const media = useStoryList('media', projectId);
  const characters = useStoryList('character', projectId);
  const needed = [characters, locations, media];
  const isReady = needed.every(({ value }) => value !== undefined);
  // The page doesn't need the links to open, so they are loaded after the others.
  const links = useStoryList('link', isReady ? projectId : null);
  const all = [...needed, links];
  return {
    characters: characters.value ?? NOTHING,
    locations: locations.value ?? NOTHING,
    mediaAssets: media.value ?? NOTHING,
    /** undefined while the links are loading. */
    links: links.value,
    isReady,
    /** Whether the lists were loaded since the page opened. Editing waits for it: cached records may be outdated. */
    isFresh: needed.every(({ isFresh }) => isFresh),
    hasFailed: all.some(({ isFresh, hasFailed }) => hasFailed && !isFresh),
    reload: async () => {
      await Promise.all(all.map((list) => list.reload()));
    },
  };
}

const NOTHING: never[] = [];
