import { useMemo } from 'react';
import type {
  CharacterConnectionTarget,
  DocumentRecord,
  ItemRecord,
  LinkRecord,
} from '../../../shared/records';
import { readStoryList, type StoryRecords, useStoryList } from '../../session/storyLists';
import { useLoaded } from '../../session/useLoaded';
import { connectionDocumentTargets, type StoryEntityType, storyKinds } from '../links';

export interface ItemConnections {
  isLoading: boolean;
  hasFailed: boolean;
  links: readonly LinkRecord[];
  targets: readonly CharacterConnectionTarget[];
}

/**
 * Loads the records that the project's items are linked to. Only the kinds that occur in a link are loaded, because all
 * records together may be many megabytes.
 */
export function useItemConnections(
  projectId: string,
  documents: readonly DocumentRecord[],
  items: readonly ItemRecord[],
): ItemConnections {
  const links = useStoryList('link', projectId);
  const touching = useMemo(() => (links.value ?? []).filter(touchesItem), [links.value]);
  const types = useMemo(() => linkedTypes(touching), [touching]);
  const records = useLoaded(links.value ? JSON.stringify([projectId, types]) : null, async () =>
    (await Promise.all(types.map((type) => readTargets(type, projectId)))).flat(),
  );
  const targets = useMemo(
    () => [
      ...connectionDocumentTargets(documents),
      ...(records.value ?? []),
      ...items.map((item) => targetOf('item', item)),
    ],
    [documents, records.value, items],
  );
  return {
    isLoading: links.isLoading || records.isLoading,
    hasFailed: links.hasFailed || records.hasFailed,
    links: touching,
    targets,
  };
}

const touchesItem = ({ sourceType, targetType }: LinkRecord) =>
  sourceType === 'item' || targetType === 'item';

/** The record types to load. Documents and items are already loaded. */
function linkedTypes(links: readonly LinkRecord[]): Exclude<StoryEntityType, 'item'>[] {
  const types = new Set(links.flatMap(({ sourceType, targetType }) => [sourceType, targetType]));
  return [...types].filter((type) => type !== 'document' && type !== 'item').sort();
}

async function readTargets<Type extends StoryEntityType>(type: Type, projectId: string) {
  const records = (await readStoryList[type](projectId)) as StoryRecords[Type][];
  return records.map((record) => targetOf(type, record));
}

const targetOf = <Type extends StoryEntityType>(
  type: Type,
  record: StoryRecords[Type],
): CharacterConnectionTarget => ({
  type,
  id: record.id,
  projectId: record.projectId,
  manuscriptId: record.manuscriptId,
  name: storyKinds[type].name(record),
});
