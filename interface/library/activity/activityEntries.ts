/*
 * Holds the rules by which log entries are displayed: which kinds get a row, what can be done with
 * an entry, and how its type and age are worded. The functions keep no state and work only from
 * their arguments, except that the age is measured against the current time.
 */
import { FilePen, FilePlus, FileX, type LucideIcon, Upload } from 'lucide-react';
import type { ActivityKind, ActivityRecord, DocumentRecord, Terminology } from '../../../shared/records';
import type { Translator } from '../../i18n';

/** The kinds of entries that are listed. Restorations are not: the entry of the deletion says "Restored". */
export const ACTIVITY_KINDS: Partial<Record<ActivityKind, { icon: LucideIcon; color: string }>> = {
  created: { icon: FilePlus, color: 'var(--success)' },
  edited: { icon: FilePen, color: 'var(--accent)' },
  deleted: { icon: FileX, color: 'var(--danger)' },
  imported: { icon: Upload, color: 'rgb(56 189 248)' },
};

/**
 * Needs a stored payload to restore from; null and an empty string both rule it out. `restoredAt`
 * prevents a second restoration of the same entry.
 */
export const canRestoreActivity = ({ kind, restoredAt, restorePayload }: ActivityRecord): boolean =>
  kind === 'deleted' && !restoredAt && !!restorePayload;

/**
 * The entry of a deletion can't be opened even after the document was restored; its other entries
 * can, as soon as the document is in the map again.
 */
export const canOpenActivityDocument = (
  { kind, documentId }: ActivityRecord,
  documents: ReadonlyMap<string, DocumentRecord>,
): boolean => documentId !== null && kind !== 'deleted' && documents.has(documentId);

export function getDocumentTypeLabel(
  type: NonNullable<ActivityRecord['documentType']>,
  terms: Pick<Terminology, 'manuscript' | 'chapter'>,
  t: Translator,
): string {
  // The project chooses its own words for these two types, so they aren't translated.
  if (type === 'manuscript' || type === 'chapter') return terms[type];
  return t(`documentLabels.${type === 'article' ? 'post' : type}`);
}

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

/** Counts periods of 24 hours, not calendar days. */
export function formatActivityWhen(date: string, t: Translator, dateLocale: string): string {
  // Negative for a date in the future, which then reads as "just now". An unreadable date gives
  // NaN, fails all comparisons and ends as "Invalid Date".
  const passed = Date.now() - Date.parse(date);
  const minutes = Math.floor(passed / MINUTE_MS);
  const days = Math.floor(passed / DAY_MS);
  if (minutes < 1) return t('pages.activity.justNow');
  if (minutes < 60) return t('pages.activity.minutesAgo', { minutes });
  // Reached from 60 minutes on: 61 minutes ago gives 0 days. 23 hours ago also reads as today,
  // even if midnight lies between.
  if (days === 0) return t('common.today');
  if (days === 1) return t('common.yesterday');
  if (days < 7) return t('common.daysAgo', { days });
  return new Date(date).toLocaleString(dateLocale, {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}
