/*
 * Runs the offer against a real temporary home folder with fake AppImages, while scripted answers
 * replace the author's clicks. `openOffer` records the boxes shown, so the tests can compare what
 * the author was told with what ended up on disk. The last test covers the environment and the
 * programs that refresh the desktop's caches.
 */
import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { AppLocale } from '../../../shared/locales';
import type { MessageBox } from '../../shell';
import { desktopCacheEnvironment, refreshDesktopCaches } from './desktopCaches';
import { LinuxInstallOffer } from './offer';
import { createHome } from './testImage';

/** Creates an offer whose questions are answered with `answers`, in this order. */
function openOffer(
  version: string,
  answers: number[],
  { home = createHome(), beforeChange = () => {} } = {},
) {
  const shown: MessageBox[] = [];
  const refreshCaches = vi.fn(async () => {});
  const offer = new LinuxInstallOffer({
    version,
    manager: async () => home.run(version, { beforeChange }),
    locale: (): AppLocale => 'el',
    async messageBox(box) {
      shown.push(box);
      // Only questions use up an answer; once none is left, a question counts as cancelled. Info
      // and error boxes return 0.
      return box.kind === 'question' ? (answers.shift() ?? box.cancelButton) : 0;
    },
    refreshCaches,
  });
  return { home, offer, shown, refreshCaches };
}

test('a start asks once, installs only after a yes, and says what the menu now opens', async () => {
  const { home, offer, shown, refreshCaches } = openOffer('1.2.0', [1, 0]);
  expect(await offer.offerLinuxInstall('en')).toMatchObject({ action: 'install' });
  expect(home.installed()).toEqual([]);

  // Both calls share one offer, so the single answer 0 left in the list is enough for them.
  const [first, second] = [offer.offerLinuxInstall('en'), offer.offerLinuxInstall('en')];
  expect(await first).toMatchObject({ action: null, installedVersion: '1.2.0' });
  expect(await second).toBe(await first);
  expect(shown.map(({ message }) => message)).toEqual([
    'Install The Lorewick',
    'Install The Lorewick',
    'The Lorewick is ready.',
  ]);
  const { paths } = home.run('1.2.0');
  expect(refreshCaches).toHaveBeenCalledWith(dirname(paths.launcher));

  // Without a language in the call, the texts come from the desktop's locale, here 'el'.
  const update = openOffer('1.3.0', [0], { home });
  await update.offer.offerLinuxInstall();
  expect(update.shown.map(({ detail }) => detail)).toEqual([
    'Ενημερώστε το εγκατεστημένο αντίγραφό σας στην έκδοση v1.3.0.',
    'Το μενού εφαρμογών σας θα ανοίγει πλέον την έκδοση v1.3.0.',
  ]);
});

test('who ends the application meanwhile finds it installed', async () => {
  const { home, offer } = openOffer('1.2.0', [0]);
  const offered = offer.offerLinuxInstall();
  // Waits until the installation has begun writing; `whenInstalled` called earlier would have
  // nothing to wait for.
  await expect.poll(() => home.installed().length).toBeGreaterThan(0);
  await offer.whenInstalled();
  expect((await home.run('1.2.0').inspect()).installedVersion).toBe('1.2.0');
  await offered;
});

test('a failure is said once, and its log names no folder', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const beforeChange = () => {
    throw new Error('EROFS: /home/ann');
  };
  const { home, offer, shown } = openOffer('1.2.0', [0], { beforeChange });
  // The first change, creating a folder, already throws, so the inspection after the failure finds
  // nothing installed and gives 'install' again.
  expect(await offer.offerLinuxInstall('en')).toMatchObject({ action: 'install', error: false });
  expect(shown.at(-1)).toMatchObject({
    kind: 'error',
    detail: expect.stringContaining('has been preserved'),
  });

  // This installer has no failing `beforeChange`. Removing its image leaves a receipt without one,
  // which makes the next inspection throw.
  await home.run('1.2.0').install();
  rmSync(home.run('1.2.0').paths.image);
  expect(await offer.offerLinuxInstall('en')).toMatchObject({ supported: true, error: true, action: null });
  // The question and the error of the first offer, then only an error, as the failed inspection
  // comes before any question.
  expect(shown).toHaveLength(3);
  expect(warn.mock.calls).toEqual([
    ['[linux-managed-install]', 'install', 'UNEXPECTED_IO_FAILURE'],
    ['[linux-managed-install]', 'inspect', 'MANAGED_IMAGE_MISSING'],
  ]);
  warn.mockRestore();
});

test("the desktop's programs run in the author's own environment", async () => {
  const environment = {
    APPDIR: '/tmp/.mount',
    APPIMAGE: '/home/ann/a.AppImage',
    PATH: '/tmp/.mount:/tmp/.mount/usr/sbin:/usr/bin',
    LD_LIBRARY_PATH: '/tmp/.mount/usr/lib:',
    GSETTINGS_SCHEMA_DIR: '/own',
  };
  const clean = { PATH: '/usr/bin', GSETTINGS_SCHEMA_DIR: '/own' };
  expect(desktopCacheEnvironment(environment)).toEqual(clean);

  // Rejects for each program, yet the three calls are still made and the refresh itself resolves.
  const command = vi.fn(() => Promise.reject(new Error('ENOENT')));
  await refreshDesktopCaches('/apps', environment, command);
  expect(command.mock.calls).toEqual(
    [
      ['/usr/bin/update-desktop-database', ['/apps']],
      ['/usr/bin/kbuildsycoca6', ['--noincremental']],
      ['/usr/bin/kbuildsycoca5', ['--noincremental']],
    ].map((call) => [...call, { timeout: 5000, env: clean }]),
  );
});
