/** Finds where a book names its story-bible records in plain text. Nothing here asks the host or changes anything. */
import type { AIBookScope } from '../../../shared/books/bookStory';
import { compareTexts } from '../fields/sorting';
import { collapseWhiteSpace } from '../links/wholePhrases';
import { extractStoryReferenceTextSegments, type StoryReferenceTextSegment } from './chapterHtml';
import { type Pace, startPacing } from './pacing';
import {
  buildSearchTerms,
  collectScopedEntities,
  normalizeTerm,
  type ScannedEntityType,
  type StoryReferenceRecords,
} from './searchTerms';
import { buildTermMatcher, type TermMatch } from './termMatcher';

/** A part of one text node, which has its place in the document's list of them. */
interface StoryReferenceTextNodeRange {
  textNodeIndex: number;
  from: number;
  to: number;
}

export interface StoryReferenceOccurrence {
  id: string;
  documentId: string;
  documentTitle: string;
  /** When the document was last changed before the scan: what changed since may no longer have this place. */
  documentUpdatedAt: string;
  entityType: ScannedEntityType;
  entityId: string;
  entityLabel: string;
  /** As written in the document. */
  matchedText: string;
  matchedByAlias: boolean;
  /** With some words around it. */
  excerpt: string;
  /** More than one when only a part of the name is in italics, say. */
  textNodeRanges: readonly StoryReferenceTextNodeRange[];
}

export interface StoryReferenceGroup {
  entityType: ScannedEntityType;
  entityId: string;
  entityLabel: string;
  entityColor: string;
  occurrences: StoryReferenceOccurrence[];
}

/** Text without a break, and the text nodes that it is made of. */
interface StoryReferenceFlow {
  text: string;
  parts: { text: string; textNodeIndex: number; offset: number }[];
}

/** What is read as the book; its notes and its research name people too. */
const SCANNED: readonly string[] = ['chapter', 'scene', 'section', 'article'];
const CONTEXT = 56;

/** Neither the end of a block nor a mention can stand inside a name. */
function collectStoryReferenceFlows(segments: readonly StoryReferenceTextSegment[]): StoryReferenceFlow[] {
  const flows: StoryReferenceFlow[] = [];
  let openId: number | null = null;
  for (const { text, textNodeIndex, flowId, isMention } of segments) {
    if (!isMention && flowId !== openId) flows.push({ text: '', parts: [] });
    openId = isMention ? null : flowId;
    const flow = flows.at(-1);
    if (isMention || !flow) continue;
    flow.parts.push({ text, textNodeIndex, offset: flow.text.length });
    flow.text += text;
  }
  return flows;
}

function buildExcerpt(text: string, from: number, to: number): string {
  const start = Math.max(0, from - CONTEXT);
  const end = Math.min(text.length, to + CONTEXT);
  const words = collapseWhiteSpace(text.slice(start, end));
  return `${start > 0 ? '…' : ''}${words}${end < text.length ? '…' : ''}`;
}

const rangesOf = (
  { parts }: StoryReferenceFlow,
  { index, text: matched }: TermMatch,
): StoryReferenceTextNodeRange[] =>
  parts
    .map(({ text, textNodeIndex, offset }) => ({
      textNodeIndex,
      from: Math.max(0, index - offset),
      to: Math.min(text.length, index + matched.length - offset),
    }))
    .filter(({ from, to }) => from < to);

/**
 * The places by the record that they name, in the order of its label. Text that is a mention already doesn't count;
 * whether document and record are linked makes no difference.
 */
export async function findMissingStoryReferences(
  { bookScope, ...records }: StoryReferenceRecords & { bookScope: AIBookScope },
  pace: Pace = startPacing(),
): Promise<StoryReferenceGroup[]> {
  const terms = buildSearchTerms(collectScopedEntities(records, bookScope));
  if (terms.size === 0) return [];
  const findTerms = buildTermMatcher([...terms.values()].map(({ value }) => value));
  const groups = new Map<object, StoryReferenceGroup>();
  for (const document of bookScope.documents) {
    if (!SCANNED.includes(document.type)) continue;
    await pace();
    for (const flow of collectStoryReferenceFlows(extractStoryReferenceTextSegments(document.content))) {
      await pace();
      for (const match of findTerms(flow.text)) {
        const term = terms.get(normalizeTerm(match.text));
        const textNodeRanges = rangesOf(flow, match);
        const [start] = textNodeRanges;
        if (!term || !start) continue;
        const { entityType, entityId, label: entityLabel, color: entityColor } = term.entity;
        const group = groups.get(term.entity) ?? {
          ...{ entityType, entityId, entityLabel, entityColor },
          occurrences: [],
        };
        groups.set(term.entity, group);
        group.occurrences.push({
          id: [document.id, start.textNodeIndex, start.from, entityType, entityId].join(':'),
          documentId: document.id,
          documentTitle: document.title,
          documentUpdatedAt: document.updatedAt,
          ...{ entityType, entityId, entityLabel, textNodeRanges },
          matchedText: match.text,
          matchedByAlias: term.isAlias,
          excerpt: buildExcerpt(flow.text, match.index, match.index + match.text.length),
        });
      }
    }
  }
  return [...groups.values()].sort((one, next) => compareTexts(one.entityLabel, next.entityLabel));
}

export const selectStoryReferenceOccurrences = (
  groups: readonly StoryReferenceGroup[],
  selection: 'all' | ReadonlySet<string>,
): StoryReferenceOccurrence[] =>
  groups
    .flatMap(({ occurrences }) => occurrences)
    .filter(({ id }) => selection === 'all' || selection.has(id));
