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

/** A part of one text node. `textNodeIndex` counts the chapter's text nodes, without those in code. */
interface StoryReferenceTextNodeRange {
  textNodeIndex: number;
  from: number;
  to: number;
}

export interface StoryReferenceOccurrence {
  id: string;
  documentId: string;
  documentTitle: string;
  /** The document's `updatedAt` at the scan. If it has changed since, the text node ranges may be wrong. */
  documentUpdatedAt: string;
  entityType: ScannedEntityType;
  entityId: string;
  entityLabel: string;
  /** The name as written in the document. */
  matchedText: string;
  matchedByAlias: boolean;
  /** The name with some words around it. */
  excerpt: string;
  /** Several if the name spans text nodes: when a part of it is in italics, say. */
  textNodeRanges: readonly StoryReferenceTextNodeRange[];
}

export interface StoryReferenceGroup {
  entityType: ScannedEntityType;
  entityId: string;
  entityLabel: string;
  entityColor: string;
  occurrences: StoryReferenceOccurrence[];
}

/** Text without a block break, line break or mention in it, and the text nodes that it is made of. */
interface StoryReferenceFlow {
  text: string;
  parts: { text: string; textNodeIndex: number; offset: number }[];
}

/** The document types that are scanned. Notes and research name people too, but aren't the book's text. */
const SCANNED: readonly string[] = ['chapter', 'scene', 'section', 'article'];
const CONTEXT = 56;

/** Joins the text nodes between two block breaks, line breaks or mentions: a name never extends beyond those. */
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
 * Finds the names that aren't mentions yet, whether document and record are linked or not. Returns them grouped by
 * record, sorted by its label.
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
