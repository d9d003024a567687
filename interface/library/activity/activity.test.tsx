// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { ActivityRecord, Terminology } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { newDocument } from '../../standIn/sample';
import { answerQuestion, button, click, drawPage } from '../../standIn/testPage';
import { ActivityPage } from './ActivityPage';
import { canRestoreActivity, formatActivityWhen } from './activityEntries';

const MINUTE_MS = 60_000;
// Tries the edges between the wordings. A date in the future (-5) and 59 seconds ago both read
// "Just now", and 1.5 minutes are rounded down to 1. 30 hours make one full day, thus "Yesterday",
// and 6.9 days are still 6.
test.each([
  [-5, 'Just now'],
  [59 / 60, 'Just now'],
  [1.5, '1m ago'],
  [61, 'Today'],
  [30 * 60, 'Yesterday'],
  [6.9 * 24 * 60, '6d ago'],
])('%d minutes ago reads "%s"', (minutes, text) => {
  const date = new Date(Date.now() - minutes * MINUTE_MS).toISOString();
  expect(formatActivityWhen(date, createTranslator('en'), 'en-US')).toBe(text);
});
test('a week ago reads as a date', () => {
  // Built and formatted in local time, so the expected text is the same in every time zone. Month
  // 2 is March.
  const date = new Date(2020, 2, 4, 15, 7).toISOString();
  expect(formatActivityWhen(date, createTranslator('en'), 'en-US')).toBe('Mar 4, 03:07 PM');
});

/**
 * Stands for the host's stored log. Tests assign it before drawing, and the functions below read
 * it at each call, so a reload sees what a restoration changed.
 */
let log: ActivityRecord[];
/**
 * Makes a deletion that can be restored unless told otherwise. The title also serves as the id, so
 * entries with equal titles need ids of their own.
 */
const event = (documentTitle: string, more: Partial<ActivityRecord> = {}): ActivityRecord => ({
  id: documentTitle,
  projectId: 'p',
  kind: 'deleted',
  documentId: documentTitle,
  documentTitle,
  documentType: 'chapter',
  parentId: null,
  wordCount: null,
  restorePayload: '{}',
  restoredAt: null,
  createdAt: new Date().toISOString(),
  ...more,
});
const activity = {
  /** Like the host, returns the newest entries and all that can be restored. */
  list: vi.fn(async (_: string, limit = log.length) => {
    // `left` goes down only for entries that aren't restorations, since `||` stops before it for
    // those. Once it is used up, only restorations and restorable deletions still pass.
    let left = limit;
    return log.filter((entry) => entry.kind === 'restored' || left-- > 0 || canRestoreActivity(entry));
  }),
  restore: vi.fn(async ({ activityId }: { activityId: string }) => {
    // Keeps the entry in its place and only marks it as restored, as the page expects after its
    // reload.
    log = log.map((entry) => (entry.id === activityId ? { ...entry, restoredAt: 'now' } : entry));
    // Returns just the first entry, so a page that took this for the whole log would lose its
    // other rows.
    return {
      activities: log.slice(0, 1),
      documents: [newDocument({ id: activityId, projectId: 'p' } as never)],
    };
  }),
  clear: async () => {
    log = [];
    return log;
  },
};
const onDocumentsChanged = vi.fn();
/**
 * The only document that exists, so only entries about `Ebb` can be opened.
 */
const documents = [newDocument({ id: 'Ebb', projectId: 'p', type: 'chapter', title: 'Ebb' })];
beforeEach(() => {
  // Forgets recorded calls but keeps the behaviour of the functions above.
  vi.clearAllMocks();
  Object.assign(window, { lorewick: { activity } });
});
const draw = (projectId: string | null = 'p') =>
  drawPage(
    <ActivityPage
      {...{ projectId, documents, onDocumentsChanged }}
      terms={{ manuscript: 'Book', chapter: 'Chapter' } as Terminology}
      onSelectDocument={() => {}}
    />,
  );
/**
 * `textContent` joins the parts of a row without spaces, hence texts such as `EbbEditedChapter`.
 */
const rows = () => [...document.querySelectorAll('li')].map(({ textContent }) => textContent ?? '');

// `Neap` has no Open button because its document doesn't exist. The first `Salt` was already
// restored, so it offers nothing, and its entry of kind `restored` gets no row.
test('what can be opened and brought back is offered, and a restored document shows at its deletion', async () => {
  log = [
    event('Ebb', { id: '1', kind: 'edited', wordCount: 1234 }),
    event('Neap', { id: '2', kind: 'edited' }),
    event('Rope', { id: '3' }),
    event('Salt', { id: '4', restoredAt: 'now' }),
    event('Salt', { id: '5', kind: 'restored' }),
  ];
  await draw();
  expect(rows()).toEqual([
    'EbbEditedChapterJust now1,234 wordsOpen',
    'NeapEditedChapterJust now',
    'RopeDeletedChapterJust nowRestore',
    'SaltDeletedChapterRestoredJust now',
  ]);
  await click(button('Restore'));
  // The row stays where it was, but now carries the label instead of the button.
  expect(rows()[2]).toBe('RopeDeletedChapterRestoredJust now');
  expect(onDocumentsChanged).toHaveBeenCalledWith([expect.objectContaining({ id: '3' })]);
});

test('a book that was deleted before a day of writing can be brought back without looking for it', async () => {
  // The first 90 entries are restorations, which get no row; the other 40 are edits. The book
  // comes last, as entry 131.
  log = Array.from({ length: 130 }, (_, at) =>
    event(`Edit ${at}`, { kind: at < 90 ? 'restored' : 'edited' }),
  );
  log.push(event('Book'));
  await draw();
  // 30 edits fill the first page, and the book is added although it lies beyond it. The second
  // page has room for all 40 edits, which makes 41 rows.
  expect(rows()).toHaveLength(31);
  expect(rows().at(-1)).toMatch(/^BookDeleted.*Restore$/);
  await click(button('Load more'));
  expect(rows()).toHaveLength(41);
});

test('a refusal is shown in the words of the host, and the history ends when it is cleared', async () => {
  log = [event('Ebb')];
  await draw();
  const sentence = 'Restore the parent book or collection before restoring this item.';
  // Fails once only. The prefix `Error: ` must not appear in the notice.
  activity.restore.mockRejectedValueOnce(new Error(`Error: ${sentence}`));
  await click(button('Restore'));
  expect(document.querySelector('[role="alert"]')?.textContent).toBe(sentence);
  // A failed restoration leaves the entry in the list.
  expect(rows()).toHaveLength(1);
  await click(button('Clear history'));
  // Clearing waits for this answer; until then the log is untouched.
  await answerQuestion(true);
  expect(document.body.textContent).toContain('Activity history cleared.');
  expect(document.body.textContent).toContain('No activity recorded yet.');
});
