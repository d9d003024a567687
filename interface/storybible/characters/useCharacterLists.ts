import { useLayoutEffect, useRef } from 'react';
import type { CharacterRecord, LinkRecord, LocationRecord, MediaAssetRecord } from '../../../shared/records';
import { useLoaded } from '../links/useLoaded';
import { replaceCharacterRecord } from './characterFilter';

const NO_CHARACTERS: readonly CharacterRecord[] = [];
const NO_LINKS: readonly LinkRecord[] = [];
const NO_LOCATIONS: readonly LocationRecord[] = [];
const NO_MEDIA: readonly MediaAssetRecord[] = [];

/** Everything of a project that the characters page shows. */
export function useCharacterLists(projectId: string) {
  const { lorewick } = window;
  const characters = useLoaded(projectId, () => lorewick.characters.list(projectId));
  const links = useLoaded(projectId, () => lorewick.links.listProject(projectId));
  const locations = useLoaded(projectId, () => lorewick.locations.list(projectId));
  const media = useLoaded(projectId, () => lorewick.media.list(projectId));
  const lists = [characters, links, locations, media];

  // What runs right after a save must see the saved record, not the list of the last drawing.
  const latest = useRef(NO_CHARACTERS);
  const shown = characters.value ?? NO_CHARACTERS;
  useLayoutEffect(() => {
    latest.current = shown;
  }, [shown]);
  const replaceCharacters = (changed: CharacterRecord[]) => {
    latest.current = changed;
    characters.replace(changed);
  };

  return {
    characters: shown,
    links: links.value ?? NO_LINKS,
    locations: locations.value ?? NO_LOCATIONS,
    mediaAssets: media.value ?? NO_MEDIA,
    isReady: lists.every(({ value }) => value !== undefined),
    hasFailed: lists.some(({ value, hasFailed }) => hasFailed && value === undefined),
    latestCharacters: () => latest.current,
    replaceCharacters,
    keep: (record: CharacterRecord) => replaceCharacters(replaceCharacterRecord(latest.current, record)),
    refreshLinks: links.reload,
    reload: async () => {
      await Promise.all(lists.map((list) => list.reload()));
    },
  };
}
