import { resolveEffectiveConnectionBookScopes } from '../../../shared/connectionScopes';
import { resolveManuscriptId } from '../../../shared/documentBooks';
import type {
  CharacterRecord,
  DocumentRecord,
  ItemRecord,
  LinkEntityType,
  LinkRecord,
} from '../../../shared/records';
import { isDocumentInLinkScope, isRecordInLinkScope, type LinkScope } from './linkScope';
import { type StoryEntityType, type StoryRecords, storyKinds } from './storyKinds';
import { useLoaded } from './useLoaded';

export interface LinkSource {
  workspaceProjectId: string;
  entityType: LinkEntityType;
  entityId: string;
  documents: readonly DocumentRecord[];
  /** Shown until the panel's own list has arrived. */
  characters?: readonly CharacterRecord[];
}

/** What a link of the source leads to. */
export const otherEnd = (
  { sourceType, sourceId, targetType, targetId }: LinkRecord,
  { entityType, entityId }: Pick<LinkSource, 'entityType' | 'entityId'>,
): { type: LinkEntityType; id: string } =>
  sourceType === entityType && sourceId === entityId
    ? { type: targetType, id: targetId }
    : { type: sourceType, id: sourceId };

export type LinkTargets = { [Type in StoryEntityType]: readonly StoryRecords[Type][] } & {
  document: readonly DocumentRecord[];
};

const useRecords = <Type extends Exclude<StoryEntityType, 'item'>>(type: Type, projectId: string) =>
  useLoaded(projectId, () => storyKinds[type].list(projectId) as Promise<StoryRecords[Type][]>);

/** Everything that may be linked with the source, or already is, and the books whose items may. */
export function useLinkTargets(source: LinkSource, scope: LinkScope, links: readonly LinkRecord[]) {
  const { workspaceProjectId: projectId, entityType, entityId, documents } = source;
  const lists = {
    character: useRecords('character', projectId),
    location: useRecords('location', projectId),
    timeline_event: useRecords('timeline_event', projectId),
    secret: useRecords('secret', projectId),
    organization: useRecords('organization', projectId),
  };

  const ownBookId = () => {
    if (scope.scopeManuscriptId !== undefined) return scope.scopeManuscriptId;
    if (entityType === 'item') return null;
    if (entityType === 'document') {
      const document = documents.find(({ id }) => id === entityId);
      return document ? resolveManuscriptId(document, documents) : null;
    }
    const { value, isLoading } = lists[entityType];
    if (isLoading) return undefined;
    return value?.find(({ id }) => id === entityId)?.manuscriptId ?? null;
  };
  const ownedBookId = ownBookId();
  const bookScopes =
    ownedBookId === undefined
      ? []
      : resolveEffectiveConnectionBookScopes({
          ...{ projectId, ownedBookId, documents, links },
          ...{ sourceId: entityId, sourceType: entityType },
        });
  const items = useItems(source, bookScopes, links);

  const isSource = (type: LinkEntityType, id: string) => type === entityType && id === entityId;
  const reachable = <Type extends StoryEntityType>(
    type: Type,
    records: readonly StoryRecords[Type][] = [],
  ): StoryRecords[Type][] =>
    records.filter((record) => !isSource(type, record.id) && isRecordInLinkScope(record, scope));
  const targets: LinkTargets = {
    document: documents.filter(
      (document) =>
        document.projectId === projectId &&
        !isSource('document', document.id) &&
        isDocumentInLinkScope(document, scope, documents),
    ),
    character: reachable('character', lists.character.value ?? source.characters),
    location: reachable('location', lists.location.value),
    timeline_event: reachable('timeline_event', lists.timeline_event.value),
    secret: reachable('secret', lists.secret.value),
    organization: reachable('organization', lists.organization.value),
    item: (items.value ?? []).filter(({ id }) => !isSource('item', id)),
  };

  const all = [...Object.values(lists), items];
  return {
    targets,
    bookScopes,
    isLoading: all.some((list) => list.isLoading),
    hasFailed: Object.values(lists).some((list) => list.hasFailed),
    reload: async () => {
      await Promise.all(all.filter((list) => list.hasFailed).map((list) => list.reload()));
    },
  };
}

/** The items of the books that the source may be linked with, and those that it is linked with already. */
function useItems(source: LinkSource, bookScopes: readonly (string | null)[], links: readonly LinkRecord[]) {
  const projectId = source.workspaceProjectId;
  const linkedIds = new Set(
    links.flatMap((link) => {
      const end = otherEnd(link, source);
      return end.type === 'item' ? end.id : [];
    }),
  );
  const key = bookScopes.length > 0 ? JSON.stringify([projectId, bookScopes, [...linkedIds]]) : null;
  return useLoaded(key, async () => {
    const { items } = window.lorewick;
    const [ofProject, ...ofBooks] = await Promise.all([
      linkedIds.size > 0 ? items.listProject(projectId) : [],
      ...bookScopes.map((manuscriptId) => items.list({ projectId, manuscriptId })),
    ]);
    const found = new Map<string, ItemRecord>();
    for (const item of [...ofBooks.flat(), ...ofProject.filter(({ id }) => linkedIds.has(id))])
      if (!found.has(item.id)) found.set(item.id, item);
    return [...found.values()];
  });
}
