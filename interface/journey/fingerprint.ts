import type { WritingHistoryStore } from './history';
import type { JourneyDocument } from './rules';
import type { StoryBibleCounts } from './storyBibleCounts';

/**
 * A hash of writing history, documents, projects and story bible counts: `syncAuthorJourney` checks for achievements
 * only if it has changed or words were added. In full, this data would be most of what every save stores.
 */
export function fingerprintInputs(
  history: WritingHistoryStore | undefined,
  documents: readonly JourneyDocument[],
  projects: readonly { id: string }[],
  storyBible: StoryBibleCounts | undefined,
): string {
  // The maps of all days can be left out: recording words or minutes also changes the `…Today` figures.
  const { dailyWordCounts: _, dailyWritingMinutes: __, dailySessionCounts: ___, ...lastDay } = history ?? {};
  const projectIds = projects.map(({ id }) => id);
  return digest(JSON.stringify([lastDay, fingerprintDocuments(documents), projectIds, storyBible ?? null]));
}

const known = new WeakMap<readonly JourneyDocument[], string>();

function fingerprintDocuments(documents: readonly JourneyDocument[]): string {
  const fingerprint =
    known.get(documents) ??
    digest(
      documents
        .map((one) =>
          [one.id, one.type, one.parentId, one.wordCount, one.status, one.manuscriptStatus].join(),
        )
        .join(),
    );
  known.set(documents, fingerprint);
  return fingerprint;
}

/** A 64-bit hash, not cryptographic: it only has to detect changes. */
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
