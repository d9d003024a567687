import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, vi } from 'vitest';
import type { WorkspaceSnapshot } from '../../shared/records';
import { initAIProviderStore } from '../ai/providerStore';
import { loseBlock } from '../database/testWorkspace';
import { type DataFolder, test } from '../safety/testLibraries';
import { LorewickDatabase } from '../workspace/lorewickDatabase';
import { appState, closeDatabase, getDatabase } from './appState';
import { documents } from './channels/documents';
import type { Sender } from './channels/sender';
import { listLibraryNotices } from './libraryNotices';
import { openNewerVersion, readNewerVersion } from './newerVersion';
import { initPluginToolsStore } from './pluginTools';
import { initAppPreferencesStore } from './preferences';
import { confirmCloseDuring } from './runningTasks';
import { openWorkspaceSafely } from './workspaces';

const names = (snapshot: WorkspaceSnapshot | null) => snapshot?.projects?.map(({ name }) => name).sort();
const openNames = async () => names(await getDatabase().getWorkspaceSnapshot());

/** Opens a library with the project "Ebb" here, and returns its folder. */
async function openLibrary(data: DataFolder): Promise<string> {
  onTestFinished(closeDatabase);
  appState.dataFolder = data.path;
  initAppPreferencesStore(data.path);
  initPluginToolsStore(data.path);
  initAIProviderStore(data.path, appState.shell.secrets);
  const folder = data.at('novel');
  await openWorkspaceSafely(folder, true);
  await getDatabase().createProject({ name: 'Ebb' });
  return folder;
}

/** Another computer opens the library, and saves a new project in it. */
async function writeElsewhere(folder: string, name: string): Promise<void> {
  const laptop = new LorewickDatabase(folder);
  await laptop.initialize();
  await laptop.createProject({ name });
  await laptop.closeWhenIdle();
}

test('an open library goes on with what another computer has written', async ({ data }) => {
  const folder = await openLibrary(data);
  let isSaving = true;
  const saves = Promise.all(Array.from({ length: 20 }, () => getDatabase().persist())).then(() => {
    isSaving = false;
  });
  while (isSaving) expect(await readNewerVersion()).toBeNull();
  await saves;

  await writeElsewhere(folder, 'Flood');
  const newer = await readNewerVersion();
  expect(names(newer)).toEqual(['Ebb', 'Flood']);
  expect(newer?.project?.name).toBe('Ebb'); // the other computer's author has gone to the new one
  expect(await openNames()).toEqual(['Ebb']);
  const opened = openNewerVersion();
  const created = getDatabase().createProject({ name: 'Neap' }); // what the page requests next
  await opened;
  expect(names((await created).snapshot)).toEqual(['Ebb', 'Flood', 'Neap']);
  expect(readdirSync(join(folder, 'backups'))).toEqual([]);
});

test('who writes while a newer version is read, or imports, goes on in the open one, and both are kept', async ({
  data,
}) => {
  const folder = await openLibrary(data);
  await writeElsewhere(folder, 'Flood');
  await readNewerVersion();
  const task = confirmCloseDuring('Images are still being imported.', wait(10));
  await expect(openNewerVersion()).rejects.toThrow('in use');
  expect(await readNewerVersion()).toBeNull(); // the page would show it for a moment, and then the open one again
  await task;
  await readNewerVersion();
  const created = getDatabase().createProject({ name: 'Typed' });
  await expect(openNewerVersion()).rejects.toThrow('in use');
  await created;
  await expect(openNewerVersion()).rejects.toThrow('in use');
  expect(await readNewerVersion()).toBeNull();
  expect(await openNames()).toEqual(['Ebb', 'Typed']);
  expect(readdirSync(join(folder, 'backups'))).toHaveLength(1);
});

test('after two computers have written at the same time, the one whose version was set aside goes on with the other', async ({
  data,
}) => {
  const folder = await openLibrary(data);
  const laptop = new LorewickDatabase(folder);
  await laptop.initialize();
  await getDatabase().createProject({ name: 'Reef' });
  await laptop.createProject({ name: 'Shoal' });
  await laptop.closeWhenIdle();
  expect(await readNewerVersion()).toBeNull(); // while both are writing, each change would leave another copy
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  const file = join(folder, 'lorewick.db');
  const whole = readFileSync(file);
  loseBlock(file, "dbstat WHERE name = 'projects' AND pagetype = 'leaf'", 1);
  await expect(readNewerVersion()).rejects.toThrow('damaged');
  writeFileSync(file, whole);
  expect(names(await readNewerVersion())).toEqual(['Ebb', 'Shoal']);
  await openNewerVersion();
  expect(await openNames()).toEqual(['Ebb', 'Shoal']);
  expect(await listLibraryNotices()).toContainEqual(expect.objectContaining({ kind: 'changed-elsewhere' }));
});

test('files that the author is still choosing are imported into the newer version', async ({ data }) => {
  const folder = await openLibrary(data);
  await writeElsewhere(folder, 'Flood');
  vi.spyOn(appState.shell, 'openDialog').mockImplementation(async () => {
    await readNewerVersion();
    await openNewerVersion();
    return [data.write('tides.md', 'It was late.')];
  });
  const projectId = String(getDatabase().tryGetActiveProject()?.id);
  const sender = { window: { send() {} } } as unknown as Sender;
  const imported = await documents.importDocuments.call(sender, { projectId, filePaths: [] });
  expect(imported.documents).toHaveLength(1);
  expect(await openNames()).toEqual(['Ebb', 'Flood']);
});
