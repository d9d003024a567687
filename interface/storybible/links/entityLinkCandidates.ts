/** What the assistant answers to "link the characters in this chapter": who is named there and not yet linked. */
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

/** Whether a request asks to find and link the characters or places of the text. */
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
  /** 16 unless given. */
  limit?: number;
}

interface StoryEntityTermMatch {
  /** The term that stands first in the text, as the record has it. */
  matchedText: string;
  /** Of all terms together. */
  occurrenceCount: number;
  /** In the trimmed text. */
  firstIndex: number;
}

export interface StoryEntityLinkCandidate extends StoryEntityTermMatch {
  entityType: 'character' | 'location';
  entityId: string;
  label: string;
  color: string;
}

/** Two letters are found everywhere; an initial such as "J." is not. */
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

/** The book's characters and places that the text names and the document is not linked to, as they appear. */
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
