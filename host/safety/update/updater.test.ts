import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { APP_DOWNLOAD_URL } from '../../../shared/identity';
import type { UpdateClient, UpdateClientReports } from './client';
import { resolveInstaller } from './installerAddress';
import { type UpdateDesktop, Updater } from './updater';

const UPDATES = 'https://maker.example.invalid/the-lorewick/updates/';
const APP_IMAGE = `${UPDATES}The-Lorewick-1.10.0-linux-x86_64.AppImage`;
const document = {
  version: '1.10.0',
  downloads: {
    linux: { current: APP_IMAGE, architecture: 'x86_64' },
    macIntel: { current: `${UPDATES}The Lorewick-1.10.0-mac-x64.dmg`, architecture: 'x64' },
    mac: { current: `${UPDATES}The Lorewick-1.10.0-mac-arm64.dmg`, architecture: 'x64' },
  },
};

/** A feed that answers every request alike. */
async function openFeed(body: unknown, status = 200): Promise<string> {
  const server = createServer((_, response) => {
    response.writeHead(status, { 'content-type': 'application/json' });
    response.end(typeof body === 'string' ? body : JSON.stringify(body));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/version.json`;
}

function openUpdater(changes: Partial<UpdateDesktop> & { feed?: string } = {}) {
  const sent: [string, unknown][] = [];
  const opened: string[] = [];
  const updater = new Updater({
    platform: 'linux',
    arch: 'x64',
    packaged: true,
    version: '1.9.0',
    client: null,
    versionFeed: () => changes.feed ?? 'http://127.0.0.1:1/version.json',
    async openExternal(address) {
      opened.push(address);
      return true;
    },
    mainWindow: () => ({ alive: true, send: (event, payload) => void sent.push([event, payload]) }),
    ...changes,
  });
  return { updater, sent, opened };
}

test.each([
  [
    'the newest release',
    document,
    200,
    { latestVersion: '1.10.0', updateAvailable: true, downloadUrl: APP_IMAGE },
  ],
  [
    'no news',
    { version: '1.9.0' },
    200,
    { updateAvailable: false, error: null, downloadUrl: APP_DOWNLOAD_URL },
  ],
  [
    'a test version',
    { version: '2.0.0-beta' },
    200,
    { latestVersion: null, error: 'Could not check for updates.' },
  ],
  ['null', 'null', 200, { error: 'Could not check for updates.' }],
  ['a page', '<html>', 200, { error: 'Could not check for updates.' }],
  ['an error', document, 404, { updateAvailable: false, error: 'Could not reach update server.' }],
])('a feed that answers %s', async (_, body, status, expected) => {
  const { updater } = openUpdater({ feed: await openFeed(body, status) });
  expect(await updater.checkForAppUpdates('1.9.0')).toMatchObject(expected);
});

test.each([
  ['its own file', APP_IMAGE, true],
  ['another host', APP_IMAGE.replace('maker.', 'other.'), false],
  ['no encryption', APP_IMAGE.replace('https', 'http'), false],
  ['a port', APP_IMAGE.replace('.invalid', '.invalid:8443'), false],
  ['a query', `${APP_IMAGE}?from=x`, false],
  ['a user', APP_IMAGE.replace('https://', 'https://maker@'), false],
  ['another version', APP_IMAGE.replace('1.10.0', '1.8.0'), false],
  ['another folder', APP_IMAGE.replace('updates/', 'updates/old/../old/'), false],
  ['a hidden slash', APP_IMAGE.replace('updates/', 'updates%2F'), false],
])('an installer with %s', (_, current, isTrusted) => {
  const changed = { ...document, downloads: { linux: { current, architecture: 'x86_64' } } };
  expect(resolveInstaller(changed, 'linux', 'x64')).toBe(isTrusted ? current : null);
});

test.each([
  ['linux', 'x64', APP_IMAGE],
  ['darwin', 'x64', `${UPDATES}The%20Lorewick-1.10.0-mac-x64.dmg`],
  ['darwin', 'arm64', APP_DOWNLOAD_URL], // `document` wrongly declares the arm64 installer as x64
  ['linux', 'arm64', APP_DOWNLOAD_URL],
  ['win32', 'x64', APP_DOWNLOAD_URL],
])('on %s with %s the browser opens the right page', async (platform, arch, address) => {
  const { updater, opened } = openUpdater({ platform, arch, feed: await openFeed(document) });
  expect(await updater.downloadAppUpdate()).toMatchObject({ ok: true });
  expect(opened).toEqual([address]);
  expect(updater.getUpdateDownloadProgress().state).toBe('idle');
});

test('a browser that opens nothing, and a source run on Windows, are told plainly', async () => {
  const silent = openUpdater({ openExternal: async () => false });
  expect(await silent.updater.downloadAppUpdate()).toEqual({
    ok: false,
    error: 'Could not open update download.',
  });
  const source = openUpdater({ platform: 'win32', packaged: false });
  expect((await source.updater.downloadAppUpdate()).error).toContain('only in the packaged app');
});

test('Windows downloads inside the application, and installs on quit once that is complete', async () => {
  let reports!: UpdateClientReports;
  const client = {
    start: (given: UpdateClientReports) => {
      reports = given;
    },
    checkForUpdates: vi.fn(async () => '1.10.0' as string | null),
    downloadUpdate: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  } satisfies UpdateClient;
  const { updater, sent } = openUpdater({ platform: 'win32', client, feed: await openFeed(document) });
  updater.initAutoUpdater();
  expect(await updater.checkForAppUpdates('1.9.0')).toMatchObject({
    updateAvailable: true,
    autoUpdateSupported: true,
  });

  client.downloadUpdate.mockRejectedValueOnce(new Error('The signature is not the maker’s.'));
  expect(await updater.downloadAppUpdate()).toEqual({
    ok: false,
    error: 'The signature is not the maker’s.',
  });
  expect(updater.shouldInstallUpdateOnQuit()).toBe(false);

  await updater.downloadAppUpdate();
  reports.downloadProgress(42.6);
  expect(updater.shouldInstallUpdateOnQuit()).toBe(false);
  reports.updateDownloaded();
  expect(updater.shouldInstallUpdateOnQuit()).toBe(true);
  expect(sent.map(([, payload]) => payload)).toEqual([
    { currentVersion: '1.9.0', latestVersion: '1.10.0', autoUpdateSupported: true },
    { state: 'downloading', percent: 0, error: null },
    { state: 'error', percent: 0, error: 'The signature is not the maker’s.' },
    { state: 'downloading', percent: 0, error: null },
    { state: 'downloading', percent: 42.6, error: null },
    { state: 'ready', percent: 100, error: null },
  ]);
  updater.setInstallOnQuit(false);
  expect(updater.shouldInstallUpdateOnQuit()).toBe(false);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  client.checkForUpdates.mockRejectedValueOnce(new Error('offline'));
  expect(await updater.checkForAppUpdates('1.9.0')).toMatchObject({
    latestVersion: '1.10.0',
    autoUpdateSupported: true,
  });
});

test.each([
  ['linux', true, []],
  ['darwin', false, [0]],
  ['darwin', true, [15_000, 4 * 3_600_000, 8 * 3_600_000]],
])('on %s (packaged: %s) the background looks for updates after %j ms', async (platform, packaged, times) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { updater } = openUpdater({ platform, packaged });
  const start = Date.now();
  const asked: number[] = [];
  vi.spyOn(updater, 'runBackgroundUpdateCheck').mockImplementation(async () => {
    asked.push(Date.now() - start);
  });
  updater.scheduleBackgroundUpdateChecks();
  await vi.advanceTimersByTimeAsync(8 * 3_600_000);
  expect(asked).toEqual(times);
});
