/** For requests to the assistant such as "link the characters in this chapter": finds records to link. */
import {
  type AIBookScope,
  getBookLinkedEntityIds,
  isEntityInBookStoryContext,
} from '../../../shared/books/bookStory';
import type { CharacterRecord, LinkEntityType, LinkRecord, LocationRecord } from '../../../shared/records';
import { parseAliasList } from '../../../shared/storybible/mentionItems';
import { compareTexts } from '../fields/sorting';
import { collapseWhiteSpace, findWholePhraseOccurrences } from './wholePhrases';

const ENTITY_LINK_ACTION_TERMS = [
  ...['connect', 'link', 'tag', 'attach', 'map', 'find', 'detect', 'identify', 'scan', 'extract'],
];
const ENTITY_LINK_TARGET_TERMS = [
  ...['character', 'characters', 'cast', 'location', 'locations', 'place', 'places', 'setting', 'settings'],
];
const ENTITY_LINK_SCOPE_TERMS = ['chapter', 'scene', 'draft', 'document', 'text', 'this'];

const hasWord = (text: string, word: string): boolean =>
  new RegExp(`(?<![a-z0-9_])${word}(?![a-z0-9_])`).test(text);

/** Whether an English request asks to find or link the characters or locations of a text. */
export function detectStoryEntityLinkIntent(prompt: string): boolean {
  const text = prompt.toLowerCase();
  return [ENTITY_LINK_ACTION_TERMS, ENTITY_LINK_TARGET_TERMS, ENTITY_LINK_SCOPE_TERMS].every((words) =>
    words.some((word) => hasWord(text, word)),
  );
}

interface StoryEntityLinkCandidateQuery {
  /** The document's plain text. */
  text: string;
  documentId: string;
  characters: readonly Pick<
    CharacterRecord,
    'id' | 'projectId' | 'manuscriptId' | 'name' | 'aliases' | 'color'
  >[];
  locations: readonly Pick<LocationRecord, 'id' | 'projectId' | 'manuscriptId' | 'name' | 'color'>[];
  existingLinks: readonly LinkRecord[];
  bookScope: AIBookScope;
  /** The most candidates to return: 16 unless given. */
  limit?: number;
}

interface StoryEntityTermMatch {
  /** The name or alias that occurs first in the text, spelled as in the record. */
  matchedText: string;
  /** How often the record's name and aliases occur in the text, all together. */
  occurrenceCount: number;
  /** The position of the first occurrence in the trimmed text. */
  firstIndex: number;
}

export interface StoryEntityLinkCandidate extends StoryEntityTermMatch {
  entityType: 'character' | 'location';
  entityId: string;
  label: string;
  color: string;
}

/** Names of one or two letters would match too often. An initial such as "J." is an exception. */
const isSearchableEntityTerm = (term: string): boolean => term.length >= 3 || /^[\p{L}\p{N}]\.$/u.test(term);

function uniqueSearchTerms(terms: readonly string[]): string[] {
  const met = new Set<string>();
  return terms.map(collapseWhiteSpace).filter((term) => {
    const key = term.toLowerCase();
    return isSearchableEntityTerm(term) && !met.has(key) && met.add(key);
  });
}

function findBestEntityMatch(text: string, terms: readonly string[]): StoryEntityTermMatch | null {
  let best: StoryEntityTermMatch | null = null;
  let occurrenceCount = 0;
  for (const matchedText of uniqueSearchTerms(terms)) {
    const found = findWholePhraseOccurrences(text, matchedText);
    const [firstIndex] = found;
    occurrenceCount += found.length;
    if (firstIndex !== undefined && (!best || firstIndex < best.firstIndex))
      best = { matchedText, occurrenceCount, firstIndex };
  }
  return best && { ...best, occurrenceCount };
}

const hasExistingDocumentLink = (
  links: readonly LinkRecord[],
  documentId: string,
  targetType: LinkEntityType,
  targetId: string,
): boolean =>
  links.some((link) => {
    const leads = (from: LinkEntityType, fromId: string, to: LinkEntityType, toId: string) =>
      from === 'document' && fromId === documentId && to === targetType && toId === targetId;
    return (
      leads(link.sourceType, link.sourceId, link.targetType, link.targetId) ||
      leads(link.targetType, link.targetId, link.sourceType, link.sourceId)
    );
  });

const MOST_CANDIDATES = 16;

/** The book's characters and locations that the text names but isn't linked to yet, in the order of appearance. */
export function findStoryEntityLinkCandidates({
  text,
  documentId,
  characters,
  locations,
  existingLinks,
  bookScope: { projectId, manuscriptId, documentIds },
  limit = MOST_CANDIDATES,
}: StoryEntityLinkCandidateQuery): StoryEntityLinkCandidate[] {
  const searched = text.trim();
  if (!searched) return [];
  const linkedIds = getBookLinkedEntityIds(projectId, documentIds, existingLinks);
  const named = [
    ...characters.map((record) => ({
      entityType: 'character' as const,
      record,
      terms: [record.name, ...parseAliasList(record.aliases)],
    })),
    ...locations.map((record) => ({ entityType: 'location' as const, record, terms: [record.name] })),
  ];
  return named
    .flatMap(({ entityType, record, terms }) => {
      if (!isEntityInBookStoryContext(record, entityType, projectId, manuscriptId, linkedIds)) return [];
      const match = findBestEntityMatch(searched, terms);
      const { id: entityId, name: label, color } = record;
      if (!match || hasExistingDocumentLink(existingLinks, documentId, entityType, entityId)) return [];
      return { entityType, entityId, label, color, ...match };
    })
    .sort((one, next) => one.firstIndex - next.firstIndex || compareTexts(one.label, next.label))
    .slice(0, limit);
}
