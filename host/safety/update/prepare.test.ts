import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { hangBehind } from '../../database/file/testDisk';
import { loseBlock } from '../../database/testWorkspace';
import { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { authorState } from '../testBackups';
import { type DataFolder, test } from '../testLibraries';
import { readLatestAppSnapshot } from './appSnapshots';
import { prepareAndInstallUpdate } from './prepare';

// Without the longer time that a sleeping drive gets to wake up.
vi.mock(import('../../database/registry/unresponsiveFolders'), async (original) => {
  const real = await original();
  return { ...real, isResponsive: (path: string) => real.isResponsive(path) };
});

/** Three libraries: the open one, another with writing, and one whose drive is unplugged. */
async function openLibraries(data: DataFolder) {
  data.register('workspaces/novels', ['workspaces/novels', 'workspaces/poems', 'drive/letters']);
  const poems = new LorewickDatabase(data.at('workspaces/poems'));
  await poems.initialize();
  await poems.createProject({ name: 'Poems' });
  await poems.closeWhenIdle();
  mkdirSync(data.at('workspaces/default'));
  symlinkSync(data.at('workspaces/poems'), data.at('workspaces/same'));
  const novels = new LorewickDatabase(data.at('workspaces/novels'));
  await novels.initialize();
  await novels.createProject({ name: 'Novels' });
  return novels;
}

function inputFor(data: DataFolder, activeDatabase: LorewickDatabase) {
  const programPath = data.write('Lorewick.app/Contents/lorewick', 'program');
  const call = vi.fn(async (hook: string, [requestId, databasePath, ids]: unknown[]) => {
    if (hook.endsWith('prepare')) return { ok: true, requestId, databasePath };
    return hook.endsWith('capture') ? authorState((ids as string[])[0] ?? '', 'Eyes') : true;
  });
  return {
    updater: { isUpdateReadyToInstall: () => true, quitAndInstallUpdate: vi.fn() },
    window: { alive: true, call },
    activeDatabase,
    userDataPath: data.path,
    app: { platform: 'darwin', packaged: true, version: '0.1.24', programPath },
    onReadyToInstall: vi.fn(),
  };
}

test('An update waits for a backup of every library', async ({ data }) => {
  const input = inputFor(data, await openLibraries(data));
  expect(await prepareAndInstallUpdate(input)).toEqual({ ok: true });
  expect(input.updater.quitAndInstallUpdate).toHaveBeenCalledOnce();

  const record = JSON.parse(readFileSync(data.at('recovery/last-pre-update.json'), 'utf8'));
  expect(record.skipped).toEqual([
    {
      workspacePath: data.at('drive/letters'),
      reason: 'Workspace unavailable; its registration was retained.',
    },
    { workspacePath: data.at('workspaces/default'), reason: 'Workspace has no lorewick.db.' },
  ]);
  expect(record.backups).toHaveLength(2);
  for (const { workspacePath, backupPath } of record.backups) {
    expect(readdirSync(join(workspacePath, 'backups'))).toHaveLength(1);
    const { state } = JSON.parse(readFileSync(join(backupPath, 'native-author-state.json'), 'utf8'));
    const projects = JSON.parse(readFileSync(join(backupPath, 'native-backup.json'), 'utf8')).projects;
    expect(Object.keys(state.preferences.fields)).toEqual(projects);
  }
  expect(readLatestAppSnapshot(data.path)?.bundlePath).toBe(data.at('app-snapshots/0.1.24/Lorewick.app'));
  await input.activeDatabase.closeWhenIdle();
});

test('A damaged library holds back no update, and stays as it is', async ({ data }) => {
  const input = inputFor(data, await openLibraries(data));
  const poems = data.at('workspaces/poems/lorewick.db');
  const skippedNow = async () => {
    expect(await prepareAndInstallUpdate(input)).toEqual({ ok: true });
    const { skipped } = JSON.parse(readFileSync(data.at('recovery/last-pre-update.json'), 'utf8'));
    return skipped.map(({ workspacePath }: { workspacePath: string }) => workspacePath);
  };
  loseBlock(poems, "dbstat WHERE name = 'sqlite_autoindex_projects_1'");
  const damaged = readFileSync(poems);
  expect(await skippedNow()).not.toContain(data.at('workspaces/poems'));
  expect(readFileSync(poems).equals(damaged)).toBe(true);
  writeFileSync(poems, 'Dear diary');
  expect(await skippedNow()).toContain(data.at('workspaces/poems'));
  await input.activeDatabase.closeWhenIdle();
});

test('A library that an older version left with a reference to a deleted picture holds back no update', async ({
  data,
}) => {
  const input = inputFor(data, await openLibraries(data));
  const poems = data.at('workspaces/poems/lorewick.db');
  execFileSync('sqlite3', [
    poems,
    `INSERT INTO authors (id, project_id, name, portrait_media_id, created_at, updated_at)
       SELECT 'ada', id, 'Ada', 'deleted', '', '' FROM projects;
     ALTER TABLE items DROP COLUMN image_media_id;`,
  ]);
  expect(await prepareAndInstallUpdate(input)).toEqual({ ok: true });
  await input.activeDatabase.closeWhenIdle();
});

test('A library that cannot be backed up keeps the present version', async ({ data }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const input = inputFor(data, await openLibraries(data));
  expect(await prepareAndInstallUpdate({ ...input, window: null })).toMatchObject({
    ok: false,
    error: expect.stringContaining('could not be safely prepared'),
  });
  rmSync(data.at('workspaces/poems/backups'), { recursive: true });
  data.write('workspaces/poems/backups', 'no folder');
  expect(await prepareAndInstallUpdate(input)).toEqual({
    ok: false,
    error: 'A workspace could not be safely backed up. The update was not installed.',
  });
  expect(input.onReadyToInstall).not.toHaveBeenCalled();
  await input.activeDatabase.closeWhenIdle();
});

test('An update does not wait for the backups of another library whose drive is off', async ({ data }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const input = inputFor(data, await openLibraries(data));
  const backups = data.at('workspaces/poems/backups');
  rmSync(backups, { recursive: true });
  mkdirSync(data.at('drive'));
  symlinkSync(data.at('drive'), backups);
  hangBehind(backups);
  expect(await prepareAndInstallUpdate(input)).toEqual({
    ok: false,
    error: 'A workspace could not be safely backed up. The update was not installed.',
  });
  await input.activeDatabase.closeWhenIdle();
});
