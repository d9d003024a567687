import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect } from 'vitest';
import { test } from './testWorkspace';

test('Only a backup of this workspace can be deleted, and only one at a time', async ({ ws }) => {
  const backups = join(ws.workspacePath, 'backups');
  const bundle = join(backups, 'old.lorewick-backup');
  await mkdir(join(bundle, 'media'), { recursive: true });
  await writeFile(join(bundle, 'lorewick.db'), '12345');
  await writeFile(join(bundle, 'media', 'a.png'), '123');
  await writeFile(join(backups, 'single.db'), '1');
  await writeFile(join(backups, 'notes.txt'), 'no backup');
  await symlink(ws.databasePath, join(backups, 'link.db'));

  const { backups: listed } = await ws.listBackups();
  expect(listed.map(({ filename }) => filename).sort()).toEqual([
    'link.db',
    'old.lorewick-backup',
    'single.db',
  ]);
  expect(listed.find(({ path }) => path === bundle)?.sizeBytes).toBe(8);

  for (const outside of [
    backups,
    join(backups, '.'),
    ws.databasePath,
    join(backups, 'link.db'),
    join(backups, 'x'),
  ]) {
    await expect(ws.deleteBackup({ backupPath: outside })).rejects.toThrow('Backup file not found.');
  }
  const left = await ws.deleteBackup({ backupPath: bundle });
  expect(left.backups).toHaveLength(2);
});

test('A backup that cannot be made yet is not reported as made', async ({ ws }) => {
  await expect(ws.createBackup()).rejects.toThrow('Making a backup is not built yet.');
});
