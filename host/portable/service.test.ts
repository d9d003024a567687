/*
 * Drives the portable service through a workspace fixture, calling its steps in the order a window
 * would. The tests follow the tickets that link one step to the next, the lock that windows share
 * and the search for a portable folder. They also check what remains after a failed export or
 * import.
 */
import { appendFileSync, existsSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect } from 'vitest';
import { tamper } from '../database/testWorkspace';
import { MANIFEST_PATH } from './format';
import { NO_PREFERENCES, test } from './testWorkspaces';

const nothing = async () => null;

test('a ticket serves one window, once', async ({ portable: { service } }) => {
  const { ticket } = await service.source(1);
  const begin = (window: number) => service.export(window, ticket, NO_PREFERENCES, nothing);
  await expect(begin(2)).rejects.toThrow('Choose the workspace again.');
  // Window 2 left the ticket of window 1 alone, so this call is accepted. It uses the ticket up
  // even though the dialog is cancelled, and so the next call fails.
  expect(await begin(1)).toBeNull();
  await expect(begin(1)).rejects.toThrow('Choose the workspace again.');
});

test('one folder is dealt with at a time', async ({ portable: { service } }) => {
  const { ticket } = await service.source(2);
  let choose = (_: null) => {};
  // Runs as far as the folder dialog before it returns, so the lock is held and the resolver is
  // stored when the export begins.
  const preview = service.preview(
    1,
    () =>
      new Promise((resolve) => {
        choose = resolve;
      }),
  );
  await expect(service.export(2, ticket, NO_PREFERENCES, nothing)).rejects.toThrow('already in progress');
  choose(null);
  expect(await preview).toBeNull();
});

test('a copy is found in the folder that it was exported to, unless there are several', async ({
  portable,
}) => {
  const { service, destination } = portable;
  await portable.exportTo();
  const preview = () => service.preview(1, async () => destination);
  const ticket = (await preview())?.ticket ?? '';
  expect(await service.confirm(1, ticket, 'Again')).toMatchObject({ counts: { books: 2 } });
  // Puts a second portable folder into the destination. With two candidates the service scans the
  // destination itself, which fails validation.
  await portable.exportTo();
  await expect(preview()).rejects.toThrow('PORTABLE_IMPORT_FAILURE:validation');
});

test('the author writes on while a folder is written', async ({ ws, portable }) => {
  const written = portable.exportTo();
  let isWritten = false;
  void written.then(() => {
    isWritten = true;
  });
  // The first entry shows that writing has begun, so the database was copied before the new
  // project existed.
  while (!readdirSync(portable.destination).length) await new Promise(setImmediate);
  await ws.createProject({ name: 'Meanwhile' });
  expect(isWritten).toBe(false);
  expect(readdirSync(join(await written, 'Projects'))).not.toContain('Meanwhile');
});

test('an import that fails leaves neither a workspace nor an entry', async ({ portable }) => {
  const { service, destination } = portable;
  const root = await portable.exportTo();
  const data = join(dirname(destination), 'data');
  const first = await service.preview(1, async () => root);
  await expect(service.confirm(1, first?.ticket ?? '', '  ')).rejects.toThrow(
    'PORTABLE_IMPORT_FAILURE:staging:io',
  );
  const second = await service.preview(1, async () => root);
  appendFileSync(join(root, MANIFEST_PATH), 'later: 1\n');
  await expect(service.confirm(1, second?.ticket ?? '', 'Mine')).rejects.toThrow('The backup changed.');
  expect(existsSync(data)).toBe(false);
  // Still the exported folder, as only an import that succeeds replaces this path.
  expect(service.resultPath(1)).toBe(root);
});

test('a location that stands in the way is explained', async ({ ws, portable }) => {
  // Puts the inn into another book than its parent, which an export refuses.
  await tamper(ws, `UPDATE locations SET manuscript_id = 'letters' WHERE id = 'inn'`);
  await expect(portable.exportTo()).rejects.toThrow('location-scope');
  expect(await portable.service.locationProblem(1)).toMatchObject({
    locationId: 'inn',
    parentName: 'Town',
    bookName: 'Letters',
    parentBookName: 'Salt 🧂',
  });
  portable.service.cancel(1);
  expect(await portable.service.locationProblem(1)).toBeNull();
});
