import type { AuthorJourneyProfile, LegacyManuscript } from './profile';
import { getBookStatusKey, type JourneyDocument, type MilestoneContext, measureBooks } from './rules';
import { EMPTY_STORY_BIBLE_COUNTS, type StoryBibleCounts } from './storyBibleCounts';

/** Creates a card for `LegacyCardsPanel` for each newly finished book. Later changes to the book don't affect it. */
export function detectLegacyManuscripts(
  documents: readonly JourneyDocument[],
  profile: AuthorJourneyProfile,
  context: MilestoneContext,
  storyBible: StoryBibleCounts = EMPTY_STORY_BIBLE_COUNTS,
): LegacyManuscript[] {
  const recorded = new Set(profile.legacyManuscripts.map(({ documentId }) => documentId));
  return measureBooks(documents).flatMap((figures) => {
    const { book, words } = figures;
    const statusKey = recorded.has(book.id) ? null : getBookStatusKey(figures);
    if (!statusKey) return [];
    const { projectId } = book;
    return {
      documentId: book.id,
      projectId,
      title: book.title,
      coverImagePath: book.coverImagePath ?? null,
      wordCount: words,
      completedAt: context.now.toISOString(),
      writingMinutes: context.totalWritingMinutes,
      sessionCount: context.totalSessions,
      xpEarned: profile.totalXp,
      characterCount: storyBible.charactersByProject[projectId] ?? 0,
      locationCount: storyBible.locationsByProject[projectId] ?? 0,
      noteCount: documents.filter((one) => one.type === 'note' && one.projectId === projectId).length,
      streakAtCompletion: context.currentStreak,
      statusKey,
    };
  });
}
