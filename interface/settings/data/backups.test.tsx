// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BackupRecord, WorkspaceSnapshot } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { createStandIn, type StandInOperations } from '../../standIn/standIn';
import { button, click, drawPage, redraw } from '../../standIn/testPage';
import { BackupsSection } from './BackupsSection';
import { formatBytes } from './backupTexts';
import { useBackups } from './useBackups';

/**
 * The path follows from the filename, so backups with different names also have different keys in
 * the list.
 */
const backup = (filename: string): BackupRecord => ({
  filename,
  path: `/library/backups/${filename}`,
  sizeBytes: 1536,
  createdAt: '2026-03-05T15:07:00.000Z',
});
const monday = backup('monday');
const restored = vi.fn<(snapshot: WorkspaceSnapshot) => void>();

/**
 * Joins the real hook to the real section, so that the tests run through both and replace only the
 * host.
 */
function Section() {
  return <BackupsSection backups={useBackups(restored)} />;
}

// The mock is shared by the whole file, so earlier calls would otherwise spoil the checks that it
// was called once or not at all.
beforeEach(() => restored.mockClear());
afterEach(() => vi.restoreAllMocks());

/**
 * Draws the section with a host that lists `monday`. The given operations are spread last, so a
 * test can replace `listBackups` too. Console errors are silenced because the hook logs the
 * failures that some tests cause on purpose.
 */
async function open(operations: StandInOperations['workspace']): Promise<void> {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const workspace = { listBackups: async () => ({ backups: [monday] }), ...operations };
  Object.assign(window, { lorewick: createStandIn(undefined, { workspace }) });
  await drawPage(<Section />);
}

const shown = () => document.body.textContent ?? '';
/**
 * Relies on the confirming button being the last one in the dialog.
 */
const confirm = () => click([...document.querySelectorAll('[role="dialog"] button')].at(-1) as HTMLElement);
/**
 * The promise is made only when the host is called, so no rejection is left unhandled before that.
 */
const fails = (message: string) => () => Promise.reject(new Error(message));

// The cases sit on the borders between units: 1023 is still below 1024, and 1024 / 1024 gives 1.0.
// The last one shows that megabytes are the largest unit and that thousands aren't grouped: 5 ×
// 1024 = 5120.
test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1_048_576, '1.0 MB'],
  [5 * 1024 ** 3, '5120.0 MB'],
])('%i bytes read as %s', (bytes, text) =>
  expect(formatBytes(bytes, createTranslator('en'), 'en')).toBe(text),
);

// The code is found inside a longer message, while "EIO" contains none and leads to the fallback
// text.
test.each([
  ['a reason that the host names', 'Error invoking: NATIVE_BACKUP_COLLISION', 'already exists there'],
  ['a reason that nobody knows', 'EIO', 'Could not export backup.'],
])('a copy that fails with %s says what to do', async (_, reason, text) => {
  await open({ exportBackup: fails(reason) });
  await click(button('Copy to folder'));
  expect(shown()).toContain(text);
});

test.each([
  ['has ended', async () => ({ exportedPath: '/stick/monday' }), '/stick/monday'],
  ['has failed', fails('NATIVE_BACKUP_FULL'), 'disk is full'],
])('an author who writes on meanwhile is told when a slow copy %s', async (_, end, text) => {
  let answer = (_: Promise<{ exportedPath: string }>) => {};
  await open({ exportBackup: () => new Promise((resolve) => (answer = resolve)) });
  await click(button('Copy to folder'));
  // Takes the section off the page, and its report with it, so the text found below must come from
  // the toast.
  await redraw(<p>Chapter one</p>);
  // Resolving with a promise passes on its outcome, so a rejected one makes the waiting copy fail.
  answer(end());
  await expect.poll(shown).toContain(text);
});

test('backups on a drive that is off do not seem to be gone', async () => {
  await open({ listBackups: fails('The drive with the backups does not respond.') });
  expect(shown()).toContain('The backups cannot be read.');
  expect(shown()).not.toContain('No backups yet.');
});

test('backups that are still being read do not seem to be gone', async () => {
  let answer = (_: { backups: BackupRecord[] }) => {};
  await open({ listBackups: () => new Promise((resolve) => (answer = resolve)) });
  // The list is empty here too, but `emptyKey` changes from the loading text only once the host
  // has answered.
  expect(shown()).not.toContain('No backups yet.');
  answer({ backups: [] });
  await expect.poll(shown).toContain('No backups yet.');
});

test('an imported backup stays in the list if the author does not restore it at once', async () => {
  const sunday = backup('sunday');
  await open({ importBackup: async () => ({ backup: sunday, backups: [sunday, monday] }) });
  await click(button('Restore workspace backup…'));
  expect(shown()).toContain('Restore "sunday"?');
  await click(button('Cancel'));
  expect(shown()).toContain('Added sunday to your backup list.');
  expect(document.querySelector('li b')?.textContent).toBe('sunday');
});

test('no dialog is open when the host is asked to restore, and nothing else can be started meanwhile', async () => {
  let finish = (_: never) => {};
  const restoreBackup = vi.fn(() => {
    // Checked inside the host's call, because a dialog that closed only afterwards would pass a
    // later check.
    expect(document.querySelector('[role="dialog"]')).toBeNull();
    // Stays pending until `finish` is called, which holds the page in its working state for the
    // checks below.
    return new Promise<never>((resolve) => {
      finish = resolve;
    });
  });
  await open({ restoreBackup });
  await click(button('Restore'));
  await confirm();
  expect(restoreBackup).toHaveBeenCalledWith({ backupPath: monday.path, mustBeWhole: true });
  expect([...document.querySelectorAll('button')].filter((one) => !one.disabled)).toEqual([]);
  expect(shown()).toContain('Restoring…');
  finish({ preRestoreSnapshotPath: '/library/backups/before' } as never);
  await expect.poll(() => restored).toHaveBeenCalledOnce();
});

test('a damaged backup is restored only after the author has confirmed its losses', async () => {
  // The first confirmation asks for a whole backup and gets 14 losses; the second accepts the
  // damage and gets a snapshot.
  const restoreBackup = vi.fn(async ({ mustBeWhole }: { mustBeWhole?: boolean }) =>
    mustBeWhole
      ? { lost: ['Harbour', ...Array(13).fill('Map')] }
      : ({ preRestoreSnapshotPath: '/library/backups/before' } as never),
  );
  await open({ restoreBackup });
  await click(button('Restore'));
  await confirm();
  expect(restored).not.toHaveBeenCalled();
  expect(shown()).toContain('This backup is damaged.');
  // At most 12 of the 14 losses are named: "Harbour" and 11 times "Map", which leaves 2 more.
  expect(shown()).toMatch(/as far as can be told: “Harbour”, (“Map”, ){10}“Map” and 2 more\./);
  await confirm();
  expect(restored).toHaveBeenCalledOnce();
});

test('a backup that cannot be deleted stays listed, with the reason', async () => {
  await open({ deleteBackup: fails('Backup file not found.') });
  await click(button('Delete backup'));
  await confirm();
  expect(shown()).toContain('Backup file not found.');
  // The failure also reloads the list, and this host still reports `monday`.
  expect(document.querySelector('li b')?.textContent).toBe('monday');
});
