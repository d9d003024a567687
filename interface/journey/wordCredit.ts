/** Decides how many words of a save are new: only those beyond the document's highest word count (peak) so far. */
import type { AuthorJourneyProfile } from './profile';
import type { JourneyDocument } from './rules';

/** Raises the peaks for words that no save added, e.g. imported or restored ones, so that they are never credited. */
export function syncWordCreditPeaks(
  profile: AuthorJourneyProfile,
  documents: readonly Pick<JourneyDocument, 'id' | 'wordCount'>[],
): AuthorJourneyProfile {
  const { wordCreditPeakByDocument: known, wordCreditSeeded } = profile;
  const raised = documents.filter(({ id, wordCount }) => known[id] === undefined || wordCount > known[id]);
  if (raised.length === 0 && (wordCreditSeeded || documents.length === 0)) return profile;
  const peaks = { ...known };
  for (const { id, wordCount } of raised)
    if (Number.isFinite(wordCount)) peaks[id] = Math.max(peaks[id] ?? 0, wordCount);
  return { ...profile, wordCreditPeakByDocument: peaks, wordCreditSeeded: true };
}

export function applyDocumentWordCredit(
  profile: AuthorJourneyProfile,
  documentId: string,
  currentWordCount: number,
): { profile: AuthorJourneyProfile; creditableWords: number } {
  const { wordCreditPeakByDocument: peaks } = profile;
  const words = Number.isFinite(currentWordCount) ? Math.floor(currentWordCount) : 0;
  const creditableWords = documentId ? Math.max(0, words - (peaks[documentId] ?? 0)) : 0;
  if (creditableWords === 0) return { profile, creditableWords };
  const raised = { ...profile, wordCreditPeakByDocument: { ...peaks, [documentId]: words } };
  return { profile: raised, creditableWords };
}
