import { useLayoutEffect, useRef } from 'react';
import type { CharacterRecord, LinkRecord, LocationRecord, MediaAssetRecord } from '../../../shared/records';
import { useLoaded } from '../../session/useLoaded';
import { replaceCharacterRecord } from './characterFilter';

interface CharacterLists {
  projectId: string;
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  mediaAssets: readonly MediaAssetRecord[];
  links: readonly LinkRecord[] | undefined;
}

const NOTHING = { characters: [], locations: [], mediaAssets: [], links: undefined } as const;

/** What the page showed last. It shows it again at once, while thousands of records are still on their way. */
let left: CharacterLists | null = null;

/** Everything of a project that the characters page shows. */
export function useCharacterLists(projectId: string) {
  const { lorewick } = window;
  // The host answers one after another, and the characters are the longest by far.
  const locations = useLoaded(projectId, () => lorewick.locations.list(projectId));
  const media = useLoaded(projectId, () => lorewick.media.list(projectId));
  const characters = useLoaded(projectId, () => lorewick.characters.list(projectId));
  const isFresh = [characters, locations, media].every(({ value }) => value !== undefined);
  // The page opens without them.
  const links = useLoaded(isFresh ? projectId : null, () => lorewick.links.listProject(projectId));
  const all = [characters, locations, media, links];

  const before = left?.projectId === projectId ? left : null;
  const isReady = isFresh || before !== null;
  const shown = {
    characters: characters.value ?? before?.characters ?? NOTHING.characters,
    locations: locations.value ?? before?.locations ?? NOTHING.locations,
    mediaAssets: media.value ?? before?.mediaAssets ?? NOTHING.mediaAssets,
    /** undefined until they have been read. */
    links: links.value ?? before?.links,
  };
  // What runs right after a save must see the saved record, not the list of the last drawing.
  const latest = useRef(shown.characters);
  useLayoutEffect(() => {
    latest.current = shown.characters;
    if (isReady) left = { projectId, ...shown };
  });
  const replaceCharacters = (changed: CharacterRecord[]) => {
    latest.current = changed;
    characters.replace(changed);
  };

  return {
    ...shown,
    isReady,
    /** Editing starts from what is stored, never from what was shown before. */
    isFresh,
    hasFailed: all.some(({ value, hasFailed }) => hasFailed && value === undefined),
    latestCharacters: () => latest.current,
    replaceCharacters,
    keep: (record: CharacterRecord) => replaceCharacters(replaceCharacterRecord(latest.current, record)),
    refreshLinks: links.reload,
    reload: async () => {
      await Promise.all(all.map((list) => list.reload()));
    },
  };
}
