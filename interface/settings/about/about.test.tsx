// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Lorewick } from '../../../shared/bridge';
import type { UpdateCheckResult, UpdateDownloadProgress } from '../../../shared/records';
import { useStore } from '../../session/observable';
import { createStandIn } from '../../standIn/standIn';
import { button, click, drawPage } from '../../standIn/testPage';
import { AboutPage } from './AboutPage';
import { AppUpdateBanner, AppUpdate as SharedBanner } from './AppUpdateBanner';
import { type AppUpdater, createAppUpdater, describeUpdate } from './appUpdate';
import { buildSupportDiagnostics } from './diagnostics';
import { applicationPrivacy } from './privacyPolicy';
import { formatSupporterAmount, formatSupporterTotals } from './supporters';

/**
 * The key under which the preferences are stored; one test writes and reads it directly, past the
 * load and save functions.
 */
const PREFERENCES = 'lorewick.app-update-preferences';
const idle: UpdateDownloadProgress = { state: 'idle', percent: 0, error: null };

/** A mock host that offers version 0.2.0. The test can fire the events for download progress and a failed install. */
function createHost(changes: Partial<UpdateCheckResult> = {}) {
  // Listeners by event name. The payload type never lets one record hold listeners for different
  // payloads, at the price of a cast when they are called.
  const listeners: Record<string, ((payload: never) => void)[]> = {};
  // Imitates the host's subscribe functions. The returned function removes nothing, so a listener
  // stays for as long as this host does.
  const listen = (name: string) => (listener: (payload: never) => void) => {
    listeners[name] = [...(listeners[name] ?? []), listener];
    return () => {};
  };
  const app = {
    getVersion: vi.fn(async () => '0.1.24'),
    // With supported false, LinuxInstallAction draws nothing, so it adds no button to the about
    // page.
    getLinuxInstallStatus: async () => ({ supported: false, action: null }) as never,
    checkForUpdates: vi.fn(
      async (): Promise<UpdateCheckResult> => ({
        currentVersion: '0.1.24',
        latestVersion: '0.2.0',
        updateAvailable: true,
        downloadUrl: null,
        error: null,
        autoUpdateSupported: false,
        downloadProgress: idle,
        ...changes,
      }),
    ),
    downloadUpdate: vi.fn<Lorewick['app']['downloadUpdate']>(async () => ({ ok: true })),
    quitAndInstall: vi.fn<Lorewick['app']['quitAndInstall']>(async () => ({
      ok: false,
      error: 'Disk full.',
    })),
    setInstallOnQuit: vi.fn(async () => {}),
    openExternal: vi.fn(async () => true),
    onUpdateDownloadProgress: listen('progress'),
    onUpdateAvailable: listen('available'),
    onUpdateInstallFailed: listen('failed'),
  } satisfies Partial<Lorewick['app']>;
  // Has to happen before an updater is created or a page is drawn, as both take the host from
  // window.lorewick.
  Object.assign(window, { lorewick: createStandIn(undefined, { app }) });
  const tell = (name: string, payload: unknown) =>
    act(async () => {
      // Runs inside act, so the store changes and the renders that follow are done before the test
      // goes on. An event without listeners is ignored.
      for (const listener of listeners[name] ?? []) listener(payload as never);
    });
  return { app, tell };
}

/**
 * Connects a fresh updater to the banner, so each test has its own state. The banner gets the
 * stored facts, the values derived from them and the operations as one object.
 */
const Banner = ({ update: { store, ...operations } }: { update: AppUpdater }) => {
  const facts = useStore(store, (state) => state);
  return <AppUpdateBanner update={{ ...facts, ...describeUpdate(facts), ...operations }} />;
};

async function openBanner(changes?: Partial<UpdateCheckResult>) {
  const host = createHost(changes);
  const update = createAppUpdater(window.lorewick.app);
  await drawPage(<Banner update={update} />);
  // The async act lets the chain in start() finish: first getVersion, then the check. After it,
  // the banner knows version 0.2.0.
  await act(async () => void update.start());
  return { ...host, update };
}

const text = () => document.body.textContent ?? '';

// Preferences are read when an updater is created, so a value left by one test would change the
// start of the next.
beforeEach(() => localStorage.clear());

test('after "Not now", the banner stays hidden for this run, until a download starts', async () => {
  const { tell, app } = await openBanner();
  expect(text()).toContain('Version 0.2.0 is available');
  await click(button('Not now'));
  // A repeated announcement updates the versions but leaves isDismissed alone, so the banner must
  // stay empty.
  await tell('available', { currentVersion: '0.1.24', latestVersion: '0.2.0', autoUpdateSupported: false });
  expect(text()).toBe('');
  // A running download makes the banner visible whatever isDismissed says. The text rounds 1.4 to
  // 1.
  await tell('progress', { state: 'downloading', percent: 1.4, error: null });
  expect(text()).toContain('Downloading… 1%');
  expect(document.querySelector('[role=progressbar] > i')?.getAttribute('style')).toContain('4%');
  await act(async () => void window.dispatchEvent(new Event('online')));
  // One check comes from start() and one from the online event.
  expect(app.checkForUpdates).toHaveBeenCalledTimes(2);
});

test('the banner stays dismissed after another workspace was opened', async () => {
  createHost();
  // Draws the exported banner and not the wrapper above, so the dismissal has to outlive the first
  // drawing without help from the test.
  await drawPage(<SharedBanner />);
  await click(button('Not now'));
  await drawPage(<SharedBanner />);
  expect(text()).toBe('');
});

test('without automatic updates, the browser downloads the update, or the download page is offered', async () => {
  const { app } = await openBanner();
  // Only the first request fails. The second click gets the default answer, ok: true, and as the
  // host can't install by itself, downloadUpdate then dismisses the banner.
  app.downloadUpdate.mockResolvedValueOnce({ ok: false, error: 'Could not open update download.' });
  await click(button('Download update'));
  expect(text()).toContain('Use the official download page below.');
  expect(document.querySelector('a')?.href).toBe('https://lorewick.example.invalid/#download');
  await click(button('Download update'));
  expect(text()).toBe('');
  // Not even start() calls it, because the cleared storage holds no installOnQuit to take back.
  expect(app.setInstallOnQuit).not.toHaveBeenCalled();
});

test('installing on quit applies to this run only, and a failure is reported', async () => {
  // Must be stored before openBanner, which creates the updater that reads it. start() then finds
  // true and resets it, hence the single call with false.
  localStorage.setItem(PREFERENCES, '{"installOnQuit":true}');
  const { app, tell } = await openBanner({ autoUpdateSupported: true });
  expect(app.setInstallOnQuit.mock.calls).toEqual([[false]]);
  await click(button('Download and install now'));
  expect(app.setInstallOnQuit).toHaveBeenLastCalledWith(true);
  expect(JSON.parse(localStorage.getItem(PREFERENCES) ?? '')).toEqual({
    installOnQuit: true,
    dismissedVersion: null,
  });
  // The request succeeded, but no progress event has come: the state is still idle, and with
  // installOnQuit set the prompt is no longer offered. The ready event below brings the banner
  // back.
  expect(text()).toBe('');
  await tell('progress', { state: 'ready', percent: 100, error: null });
  await click(button('Restart app'));
  // quitAndInstall answers ok: false by default, so restartToInstall gives false and the banner
  // reports it.
  expect(document.querySelector('[role=status]')?.textContent).toContain("couldn't be safely prepared");
  button('Try again');
});

// Each row changes the default offer of 0.2.0. The second keeps that version but clears
// updateAvailable, and the third keeps updateAvailable but has no version; neither may offer a
// download.
test.each<[string, Partial<UpdateCheckResult>, string, boolean]>([
  ['a newer version', {}, 'Update available: v0.2.0', true],
  ['no newer version', { updateAvailable: false }, 'You are up to date.', false],
  ['a version without a name', { latestVersion: null }, 'You are up to date.', false],
  [
    'a server that is away',
    { error: 'Could not reach update server.', updateAvailable: false },
    'Could not reach the update server. Try again later.',
    false,
  ],
])('the about page tells of %s', async (_, changes, status, offersDownload) => {
  createHost(changes);
  await drawPage(<AboutPage />);
  await click(button('Check for updates'));
  expect(text()).toContain(status);
  expect(text().includes('Download update')).toBe(offersDownload);
});

test('the about page shows the progress and the end of a download', async () => {
  const { app, tell } = createHost({ autoUpdateSupported: true });
  await drawPage(<AboutPage />);
  await click(button('Check for updates'));
  // A placeholder until the promise below is created. Its executor runs at once, so finish is the
  // real resolver before the click.
  let finish = (_: { ok: true }) => {};
  app.downloadUpdate.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  await click(button('Download update'));
  // The request is still pending here, as in a real download, while progress arrives as separate
  // events. 42.6 is rounded to 43.
  await tell('progress', { state: 'downloading', percent: 42.6, error: null });
  expect(button('Downloading… 43%').disabled).toBe(true);
  await tell('progress', { state: 'ready', percent: 100, error: null });
  await act(async () => finish({ ok: true }));
  expect(text()).toContain('It will install automatically when you close the app.');
  await click(button('Install update now'));
  expect(text()).toContain('Disk full.');
  button('Try again');
});

test('the diagnostics contain only four known values', () => {
  // Drops the heading and cuts each label up to its colon and space, leaving the bare values.
  const lines = (input: Parameters<typeof buildSupportDiagnostics>[0]) =>
    buildSupportDiagnostics(input)
      .split('\n')
      .slice(1)
      .map((line) => line.replace(/^.*: /, ''));
  expect(lines({ version: '0.1.24', platform: 'win32', locale: 'el', theme: 'system' })).toEqual([
    '0.1.24',
    'win32',
    'el',
    'system',
  ]);
  // Each value breaks its own check: a version with a leading v, a path as platform, a locale the
  // application lacks and a missing theme.
  expect(lines({ version: 'v0.1.24', platform: '/home/ann', locale: 'de', theme: undefined })).toEqual(
    Array(4).fill('unavailable'),
  );
});

test('donations are added up in cents for each currency', () => {
  const gift = (amount: number, currency: 'USD' | 'EUR') => ({
    id: '',
    name: '',
    platform: '',
    amount,
    currency,
  });
  // Dollars come first although the euro gift is first in the list. 10.1 + 0.2 is slightly less
  // than 10.3 in floating point; as cents it is 1010 + 20 = 1030. Whole amounts have no decimals.
  expect(formatSupporterTotals([gift(120, 'EUR'), gift(10.1, 'USD'), gift(0.2, 'USD')])).toBe(
    '$10.30 + €120',
  );
  // The dollar part stays even when nobody gave dollars.
  expect(formatSupporterTotals([gift(2.5, 'EUR'), gift(2.5, 'EUR')])).toBe('$0 + €5');
  expect(formatSupporterAmount(1234.5)).toBe('$1,234.50');
});

test('the privacy policy has the same sections in both languages', () => {
  // Turns a section with two paragraphs into a string such as "local 2", so a missing, added or
  // reordered section or paragraph shows up as a difference.
  const shape = ({ sections }: typeof applicationPrivacy.en) =>
    sections.map(({ id, paragraphs }) => `${id} ${paragraphs.length}`);
  expect(shape(applicationPrivacy.el)).toEqual(shape(applicationPrivacy.en));
  for (const { title, paragraphs } of applicationPrivacy.el.sections)
    for (const greek of [title, ...paragraphs]) expect(greek).toMatch(/\p{Script=Greek}/u);
});
