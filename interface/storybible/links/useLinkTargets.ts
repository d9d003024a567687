/*
 * Works out what one record or document can be linked to, and which books its connections count
 * for. The links decide which kinds are loaded; those lists, the documents and the links then give
 * the book scopes, which in turn pick the items on offer. The other kinds are filtered by the link
 * scope instead. Until a list has a value its targets are empty, so callers should read the
 * loading and failure flags alongside them.
 */
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord, LinkEntityType, LinkRecord } from '../../../shared/records';
import { resolveEffectiveConnectionBookScopes } from '../../../shared/storybible/connectionScopes';
import { type StoryRecords, useStoryList } from '../../session/storyLists';
import { isDocumentInLinkScope, isRecordInLinkScope, type LinkScope } from './linkScope';
import type { StoryEntityType } from './storyKinds';

export interface LinkSource {
  workspaceProjectId: string;
  entityType: LinkEntityType;
  entityId: string;
  /**
   * These are both the candidates for a document target and what a document's own book is resolved
   * from.
   */
  documents: readonly DocumentRecord[];
}

/** The record or document that a link joins to the given one. */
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

/**
 * Loads the records that can be linked to `source`, a record or document, or already are. All kinds are loaded only
 * while the author adds a link, because together they may be many megabytes; otherwise only the kinds already linked.
 */
export function useLinkTargets(
  source: LinkSource,
  scope: LinkScope,
  links: readonly LinkRecord[],
  isChoosing: boolean,
) {
  const { workspaceProjectId: projectId, entityType, entityId, documents } = source;
  // Both directions count: a link from a character to this source and one from this source to a
  // character each add "character". The set can also hold "document", which has no list below.
  const linkedTypes = new Set(links.map((link) => otherEnd(link, source).type));
  // The kind is switched off by passing null, not by skipping the call, because React needs the
  // same hooks in the same order on each render.
  const needed = (type: StoryEntityType) => (isChoosing || linkedTypes.has(type) ? projectId : null);
  const lists = {
    character: useStoryList('character', needed('character')),
    location: useStoryList('location', needed('location')),
    timeline_event: useStoryList('timeline_event', needed('timeline_event')),
    secret: useStoryList('secret', needed('secret')),
    organization: useStoryList('organization', needed('organization')),
    item: useStoryList('item', needed('item')),
  };

  // A scope of null is an answer and is returned as it is; only undefined leads to a lookup. The
  // result is also null while the record's own list has no value.
  const ownBookId = (): string | null => {
    if (scope.scopeManuscriptId !== undefined) return scope.scopeManuscriptId;
    if (entityType === 'item') return null;
    if (entityType !== 'document')
      return lists[entityType].value?.find(({ id }) => id === entityId)?.manuscriptId ?? null;
    const document = documents.find(({ id }) => id === entityId);
    return document ? resolveManuscriptId(document, documents) : null;
  };
  const bookScopes = resolveEffectiveConnectionBookScopes({
    ...{ projectId, documents, links },
    ...{ sourceId: entityId, sourceType: entityType, ownedBookId: ownBookId() },
  });

  const isSource = (type: LinkEntityType, id: string) => type === entityType && id === entityId;
  // The default covers a list without a value, which then yields an empty array.
  const reachable = <Type extends StoryEntityType>(
    type: Type,
    records: readonly StoryRecords[Type][] = [],
  ): StoryRecords[Type][] =>
    records.filter((record) => !isSource(type, record.id) && isRecordInLinkScope(record, scope));
  const linkedIds = new Set(links.map((link) => otherEnd(link, source).id));
  // Items come out grouped in the order of the book scopes, followed by linked ones from
  // elsewhere. With the scope "b1", a linked item of "b2" is appended, while a linked item of "b1"
  // isn't added again.
  const targets: LinkTargets = {
    document: documents.filter(
      (document) =>
        document.projectId === projectId &&
        !isSource('document', document.id) &&
        isDocumentInLinkScope(document, scope, documents),
    ),
    character: reachable('character', lists.character.value),
    location: reachable('location', lists.location.value),
    timeline_event: reachable('timeline_event', lists.timeline_event.value),
    secret: reachable('secret', lists.secret.value),
    organization: reachable('organization', lists.organization.value),
    // Items can only be linked within the same books. Those linked already are included, whatever their book is now.
    item: bookScopes
      .flatMap((book) => (lists.item.value ?? []).filter(({ manuscriptId }) => manuscriptId === book))
      .concat(
        (lists.item.value ?? []).filter(
          ({ id, manuscriptId }) => linkedIds.has(id) && !bookScopes.includes(manuscriptId),
        ),
      )
      .filter(({ id }) => !isSource('item', id)),
  };

  // Failure and reload cover all six lists, but loading looks just at the linked kinds, so
  // starting the others for a choice doesn't make the shown links count as loading.
  const all = Object.values(lists);
  return {
    targets,
    bookScopes,
    /** The linked records, whose names are shown, are still loading. */
    isLoading: [...linkedTypes].some((type) => type !== 'document' && lists[type].isLoading),
    hasFailed: all.some((list) => list.hasFailed),
    reload: async () => {
      await Promise.all(all.map((list) => list.reload()));
    },
  };
}
