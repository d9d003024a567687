import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect } from 'vitest';
import { readRestoreJournal, writeRestoreJournal } from './journal';
import { evaluateWorkspaceDataSignals } from './signals';
import { type DataFolder, databaseImage, test } from './testLibraries';

const withSettings = (...keys: string[]) =>
  databaseImage(keys.map((key) => `INSERT INTO workspace_settings VALUES ('${key}', '');`).join(''));

type Case = [name: string, arrange: (data: DataFolder) => unknown, expected: object];

test.for<Case>([
  ['no folder', () => {}, { state: 'missing', hasUserData: false }],
  ['a file', (data) => data.write('library', ''), { state: 'invalid', error: 'Path is not a directory.' }],
  [
    'images without a database',
    (data) => data.write('library/media/map.png', 'pixels'),
    { state: 'missing', hasUserData: true, signals: { mediaFiles: 1 } },
  ],
  [
    'an empty file, one at the deepest level and one below it',
    (data) => {
      data.write('library/media/empty.png', '');
      data.write('library/media/1/2/3/4/5/6/map.png', 'pixels');
      data.write('library/media/1/2/3/4/5/6/7/map.png', 'pixels');
    },
    { signals: { mediaFiles: 1 } },
  ],
  [
    'backups, and one that was never finished',
    (data) => {
      data.write('library/backups/old.db', '');
      data.library('library/backups/new.lorewick-backup');
      data.library('library/backups/.native-backup-1');
    },
    { state: 'missing', hasUserData: true, signals: { backups: 2 } },
  ],
  [
    'a database of no bytes',
    (data) => data.write('library/lorewick.db', ''),
    { state: 'corrupted', hasUserData: false, error: 'Database file is empty.' },
  ],
  [
    'a database without settings',
    (data) =>
      data.write(
        'library/lorewick.db',
        databaseImage('', 'CREATE TABLE projects (id); CREATE TABLE documents (id);'),
      ),
    { state: 'corrupted', error: 'Database failed integrity probe.' },
  ],
  [
    'a database cut short',
    (data) => data.write('library/lorewick.db', databaseImage().slice(0, 5000)),
    { state: 'corrupted' },
  ],
  [
    'nothing but the settings of the sample content',
    (data) =>
      data.write('library/lorewick.db', withSettings('professional_demo_v1', 'professional_demo_v1_cleanup')),
    { state: 'empty', hasUserData: false },
  ],
  [
    'one more setting',
    (data) => data.write('library/lorewick.db', withSettings('professional_demo_v1', 'ui_theme')),
    { state: 'nonempty', signals: { meaningfulSettings: 1 } },
  ],
  [
    'writing',
    (data) => data.library('library', 'writing'),
    { state: 'nonempty', signals: { projects: 1, documents: 1, totalWords: 3, characters: 0 } },
  ],
  [
    'an unfinished restore that left no database',
    (data) => data.library('library', 'unfinishedRestore'),
    { state: 'corrupted', error: expect.stringContaining('did not finish safely') },
  ],
])('%s', async ([, arrange, expected], { data }) => {
  arrange(data);
  expect(await evaluateWorkspaceDataSignals(` ${data.at('library')} `)).toMatchObject({
    path: data.at('library'),
    ...expected,
  });
});

test('a database that changed is counted anew', async ({ data }) => {
  const count = async () =>
    (await evaluateWorkspaceDataSignals(data.at('library'))).signals.meaningfulSettings;
  data.write('library/lorewick.db', withSettings('ui_theme'));
  expect(await count()).toBe(1);
  await setTimeout(20); // so that the file gets another modification time
  data.write('library/lorewick.db', withSettings('ui_theme', 'ui_locale'));
  expect(await count()).toBe(2);
});

test('a path of blanks is no folder', async () => {
  expect(await evaluateWorkspaceDataSignals(' ')).toMatchObject({
    state: 'invalid',
    error: 'Empty workspace path.',
  });
});

test('a restore journal that names anything outside its workspace is refused', async ({ data }) => {
  const workspacePath = data.library('library/backups') && data.at('library');
  const journal = {
    version: 1,
    phase: 'staged',
    workspacePath,
    backupPath: join(workspacePath, 'backups', 'old.db'),
    snapshotPath: join(workspacePath, 'backups', 'pre-restore-1.lorewick-backup'),
    stagingPath: join(workspacePath, '.restore-staging-1'),
    oldPath: join(workspacePath, '.restore-old-1'),
    startedAt: '',
    updatedAt: '',
  } as const;
  expect(await readRestoreJournal(workspacePath)).toBeNull();
  await writeRestoreJournal(workspacePath, journal);
  expect(await readRestoreJournal(workspacePath)).toEqual(journal);
  for (const wrong of [
    { oldPath: data.at('.restore-old-1') },
    { stagingPath: join(workspacePath, 'media') },
    { snapshotPath: join(workspacePath, 'backups', 'pre-restore-1') },
    { workspacePath: data.path },
    { phase: 'finished' as 'done' },
  ]) {
    await writeRestoreJournal(workspacePath, { ...journal, ...wrong });
    await expect(readRestoreJournal(workspacePath)).rejects.toThrow('needs assistance');
  }
});
