// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import type { PortableExportResult, PortableLocationProblem } from '../../../shared/records';
import { createStandIn, type StandInOperations } from '../../standIn/standIn';
import { button, click, drawPage, enter, field, redraw } from '../../standIn/testPage';
import { type PortableOperation, portableFailureMessage } from './failures';
import { PortableBackupPanel } from './PortableBackupPanel';

const R = '0123456789ab';
const LOCATION = `PORTABLE_VALIDATION:location:${R}:parent_location_id:location-scope:wrong-scope`;
const DETAIL = `snapshot / invalid-content; location ${R} -> parent_location_id / location-scope / wrong-scope`;

test.each<[PortableOperation, string, object]>([
  [
    'export',
    `Error: PORTABLE_EXPORT_FAILURE:snapshot:invalid-content ${LOCATION}`,
    { key: 'exportErrors.invalid-content', diagnostic: DETAIL, locationReference: R },
  ],
  [
    'export',
    `PORTABLE_EXPORT_FAILURE:snapshot:invalid-content ${LOCATION}:`,
    { key: 'exportErrors.invalid-content', diagnostic: 'snapshot / invalid-content' },
  ],
  ['export', 'PORTABLE_EXPORT_FAILURE:packing:io', { key: 'exportFailure' }],
  [
    'import',
    `PORTABLE_IMPORT_FAILURE:validation:checksum:${R}`,
    { key: 'failure', diagnostic: `validation / checksum; file ${R}` },
  ],
  [
    'import',
    'PORTABLE_IMPORT_FAILURE:validation:missing-originals',
    { key: 'missingImport', diagnostic: 'validation / missing-originals' },
  ],
  ['import', 'PORTABLE_IMPORT_MISSING_SOURCE', { key: 'missingImport' }],
  ['open', 'PORTABLE_EXPORT_FAILURE:media:io', { key: 'openFailure' }],
])('during an %s the message "%s" is understood', (operation, message, notice) =>
  expect(portableFailureMessage(new Error(message), operation)).toEqual(notice),
);

const onOpenLocation = vi.fn();
const onImported = vi.fn();
afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

async function open(workspace: StandInOperations['workspace']): Promise<void> {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const portableSource = async () => ({ ticket: 't', databasePath: '/w/lorewick.db', projectIds: ['p'] });
  Object.assign(window, {
    lorewick: createStandIn(undefined, { workspace: { portableSource, ...workspace } }),
  });
  await drawPage(<PortableBackupPanel onWorkspaceRestored={() => {}} {...{ onImported, onOpenLocation }} />);
}

const shown = () => document.body.textContent ?? '';

test("an export contains the author's preferences, and reports missing files", async () => {
  localStorage.setItem('lorewick-story-bible-pins', '{"p":{"characters":["a"],"locations":[]},"other":{}}');
  const exportPortable = vi.fn(async () => ({
    path: '/x',
    name: 'x',
    counts: {},
    missingFiles: ['map.png'],
  }));
  await open({ exportPortable });
  await click(button('Export portable copy'));
  const pins = { p: { characters: ['a'], locations: [] } };
  expect(exportPortable).toHaveBeenCalledWith({
    ticket: 't',
    preferences: { fields: {}, pins, kinds: [], hiddenKinds: [] },
  });
  expect(shown()).toContain('INCOMPLETE — readable export saved');
  expect(shown()).toContain('1 original files were missing');
  expect(shown()).toContain('map.png');
});

test("an export fails if the author's preferences cannot be read", async () => {
  localStorage.setItem('lorewick-story-bible-pins', '{');
  await open({});
  await click(button('Export portable copy'));
  expect(shown()).toContain('Export could not be prepared.');
});

test('an import shows a preview first, and the author can name the new workspace', async () => {
  const confirmPortable = vi.fn(async ({ name }: { name: string }) => ({ path: '/new', name, counts: {} }));
  const previewPortable = async () => ({
    ticket: 't',
    name: 'Salt (Imported)',
    counts: { books: 1, chapters: 3, notes: 0 },
    warnings: [],
  });
  const switchDirectory = vi.fn(async () => ({ snapshot: {} }) as never);
  await open({ previewPortable, confirmPortable, switchDirectory });
  await click(button('Import portable copy'));
  expect([...document.querySelectorAll('dl > div')].map(({ textContent }) => textContent)).toEqual([
    'Books / newsletters1',
    'Chapters / scenes3',
  ]);
  expect(button('Export portable copy').disabled).toBe(true);
  await enter(field('New workspace name'), ' ');
  expect(button('Create new workspace').disabled).toBe(true);
  await enter(field('New workspace name'), 'Mine');
  await click(button('Create new workspace'));
  expect(confirmPortable).toHaveBeenCalledWith({ ticket: 't', name: 'Mine' });
  expect(onImported).toHaveBeenCalledOnce();
  expect(shown()).toContain('New workspace created.');
  await click(button('Open new workspace'));
  expect(switchDirectory).toHaveBeenCalledWith('/new');
  expect(shown()).not.toContain('Open new workspace');
});

test('after an import that failed, as on a full disk, the author can choose the folder again', async () => {
  const previewPortable = async () => ({ ticket: 't', name: 'Salt', counts: {}, warnings: [] });
  await open({ previewPortable, confirmPortable: () => Promise.reject(new Error('ENOSPC')) });
  await click(button('Import portable copy'));
  await click(button('Create new workspace'));
  expect(shown()).toContain('Import failed.');
  expect(button('Import portable copy').disabled).toBe(false);
});

test('a location that prevents the export is explained, and can be opened unless it was fixed since', async () => {
  const problem: PortableLocationProblem = {
    reference: R,
    projectId: 'p',
    locationId: 'inn',
    name: 'Inn',
    conflictName: 'Inn',
    parentName: 'Town',
    bookName: 'Tar',
    parentBookName: null,
  };
  const portableLocationProblem = vi.fn<() => Promise<PortableLocationProblem | null>>(async () => problem);
  const exportPortable = () =>
    Promise.reject(new Error(`PORTABLE_EXPORT_FAILURE:snapshot:invalid-content ${LOCATION}`));
  await open({ exportPortable, portableLocationProblem });
  await click(button('Export portable copy'));
  expect(shown()).toContain(
    'Inn is limited to Tar, but its parent Town is available across your whole workspace.',
  );
  expect(shown()).toContain(DETAIL);
  await click(button('Open Inn'));
  expect(onOpenLocation).toHaveBeenCalledWith('p', 'inn');
  portableLocationProblem.mockResolvedValue(null);
  await click(button('Open Inn'));
  expect(shown()).toContain('Portable backup needs one Location fixed');
  expect(shown()).not.toContain('its parent');
});

test('the result of an export is shown when the author comes back to the page', async () => {
  let finish = (_: PortableExportResult) => {};
  const exportPortable = () => new Promise<PortableExportResult>((resolve) => (finish = resolve));
  await open({ exportPortable });
  await click(button('Export portable copy'));
  await drawPage(<p>Home</p>);
  await open({ exportPortable });
  expect(button('Export portable copy').disabled).toBe(true);
  await drawPage(<p>Home</p>);
  finish({ path: '/x', name: 'x', counts: {} });
  await open({});
  expect(shown()).toContain('Portable copy saved.');
});

test('an author who writes on meanwhile is told when an export has failed', async () => {
  let fail = (_: Error) => {};
  await open({ exportPortable: () => new Promise((_, reject) => (fail = reject)) });
  await click(button('Export portable copy'));
  await redraw(<p>Chapter one</p>);
  fail(new Error('The stick is gone.'));
  await expect.poll(shown, { timeout: 3000 }).toContain('Export could not be prepared.');
});
