/** Collects the names that a book's text is searched for. */
import {
  type AIBookScope,
  getBookLinkedEntityIds,
  isEntityInBookStoryContext,
} from '../../../shared/books/bookStory';
import type {
  CharacterRecord,
  LinkRecord,
  LocationRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import { parseAliasList } from '../../../shared/storybible/mentionItems';
import { collapseWhiteSpace } from '../links/wholePhrases';

export type ScannedEntityType = 'character' | 'location' | 'timeline_event' | 'organization' | 'secret';

export interface StoryReferenceRecords {
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  events: readonly TimelineEventRecord[];
  organizations: readonly OrganizationRecord[];
  secrets: readonly SecretRecord[];
  links: readonly LinkRecord[];
}

/**
 * Identity counts here: `buildSearchTerms` and the grouping in `findMissingStoryReferences`
 * compare these objects by reference, so a record must have just one of them per scan.
 */
interface ScopedStoryEntity {
  entityType: ScannedEntityType;
  entityId: string;
  label: string;
  color: string;
  aliases: readonly string[];
}

/**
 * Organizations and secrets take these fixed colors, while a timeline event falls back to its own
 * only when its color is empty.
 */
const EVENT_COLOR = '#fbbf24';
const ORGANIZATION_COLOR = '#60a5fa';
const SECRET_COLOR = '#f472b6';

/** The book's own records, and those of no book that its text is linked to. */
export function collectScopedEntities(
  { characters, locations, events, organizations, secrets, links }: StoryReferenceRecords,
  { projectId, manuscriptId, documentIds }: AIBookScope,
): ScopedStoryEntity[] {
  const linkedIds = getBookLinkedEntityIds(projectId, documentIds, links);
  // Filters one list down to the book and turns it into entities. The empty `aliases` stands
  // before the spread of `read(record)`, so that a character's parsed aliases replace it and the
  // other types keep the empty list.
  const inBook = <Stored extends { id: string; projectId: string; manuscriptId: string | null }>(
    entityType: ScannedEntityType,
    records: readonly Stored[],
    read: (record: Stored) => { label: string; color: string; aliases?: readonly string[] },
  ): ScopedStoryEntity[] =>
    records
      .filter((record) => isEntityInBookStoryContext(record, entityType, projectId, manuscriptId, linkedIds))
      .map((record) => ({ entityType, entityId: record.id, aliases: [], ...read(record) }));
  return [
    ...inBook('character', characters, ({ name, color, aliases }) => ({
      label: name,
      color,
      aliases: parseAliasList(aliases),
    })),
    ...inBook('location', locations, ({ name, color }) => ({ label: name, color })),
    ...inBook('timeline_event', events, ({ title, color }) => ({
      label: title,
      color: color || EVENT_COLOR,
    })),
    ...inBook('organization', organizations, ({ name }) => ({ label: name, color: ORGANIZATION_COLOR })),
    ...inBook('secret', secrets, ({ title }) => ({ label: title, color: SECRET_COLOR })),
  ];
}

/**
 * `value` keeps the case in which the name was written, while its key in the map is lower case.
 */
interface StoryReferenceSearchTerm {
  value: string;
  entity: ScopedStoryEntity;
  isAlias: boolean;
}

/** Makes names comparable: they may differ in case and in the kind of white space. */
export const normalizeTerm = (text: string): string => collapseWhiteSpace(text).toLowerCase();

/** Returns the names and aliases by their normalized text, without those that could mean more than one record. */
export function buildSearchTerms(
  entities: readonly ScopedStoryEntity[],
): Map<string, StoryReferenceSearchTerm> {
  const terms = new Map<string, StoryReferenceSearchTerm>();
  // Shared keys are deleted only after the loop. Deleting one at its second record would let a
  // third record with the same name enter the map again as if it were unique.
  const shared = new Set<string>();
  for (const entity of entities)
    for (const [index, name] of [entity.label, ...entity.aliases].entries()) {
      const value = collapseWhiteSpace(name);
      // A name needs at least one letter or digit. An empty alias or one such as "?!" is skipped.
      if (!/[\p{L}\p{N}]/u.test(value)) continue;
      const key = normalizeTerm(value);
      const known = terms.get(key);
      // Index 0 is the label, so it enters before the record's own aliases. For "Tamsin" with the
      // alias "TAMSIN" the first entry stays, and a match doesn't count as an alias.
      if (!known) terms.set(key, { value, entity, isAlias: index > 0 });
      else if (known.entity !== entity) shared.add(key);
    }
  for (const key of shared) terms.delete(key);
  return terms;
}
