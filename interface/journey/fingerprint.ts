import type { WritingHistoryStore } from './history';
import type { JourneyDocument } from './rules';
import type { StoryBibleCounts } from './storyBibleCounts';

/**
 * Short text that stands for everything an evaluation looks at. The whole inputs of a long book would be most of what
 * is stored at every save.
 */
export function fingerprintInputs(
  history: WritingHistoryStore | undefined,
  documents: readonly JourneyDocument[],
  projects: readonly { id: string }[],
  storyBible: StoryBibleCounts | undefined,
): string {
  return digest(
    JSON.stringify({
      history: history ?? null,
      documents: documents.map(({ id, type, parentId, wordCount, status, manuscriptStatus }) => [
        ...[id, type, parentId, wordCount, status],
        manuscriptStatus ?? null,
      ]),
      projects: projects.map(({ id }) => id),
      storyBible: storyBible ?? null,
    }),
  );
}

/** 64 bits from two multiplicative hashes: enough to see a change, which is all it is for. */
function digest(text: string): string {
  let left = 0xdeadbeef;
  let right = 0x41c6ce57;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    left = Math.imul(left ^ unit, 2654435761);
    right = Math.imul(right ^ unit, 1597334677);
  }
  left = Math.imul(left ^ (left >>> 16), 2246822507) ^ Math.imul(right ^ (right >>> 13), 3266489909);
  right = Math.imul(right ^ (right >>> 16), 2246822507) ^ Math.imul(left ^ (left >>> 13), 3266489909);
  return [text.length, left >>> 0, right >>> 0].map((part) => part.toString(36)).join('-');
}
