/*
 * Installs, repairs and updates in home folders from createHome and compares the files there with
 * what should be left. Copies of different versions run one after another in the same home, so
 * what an earlier run left on disk decides what a later one may do. Two tests make the disk fail
 * at one step after another, once for a single change and once for all that follow. The others
 * cover a linked home, the choice of a source image, and the states and places that must be
 * refused.
 */
import { chmodSync, cpSync, mkdirSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { LinuxInstallError } from './installError';
import { trustedAppImageSource } from './runningImage';
import { createHome } from './testImage';

const IMAGE = '.local/share/the-lorewick/The-Lorewick.AppImage';
const ICON = '.local/share/the-lorewick/the-lorewick.png';
const RECEIPT = '.local/share/the-lorewick/managed-install.json';
const LAUNCHER = '.local/share/applications/the-lorewick.desktop';
/**
 * The order matters, because toEqual compares arrays item by item with the result of installed().
 * It is the order of the paths, with the capital T before the small letters.
 */
const FILES = [LAUNCHER, IMAGE, RECEIPT, ICON];

/**
 * Gives null for success, the reason of an installer error, and the code of a system error such as
 * EEXIST. An ordinary Error without a code gives undefined, so a raw disk failure that slips
 * through matches no expected value.
 */
const reasonOf = (work: Promise<unknown>) =>
  work.then(
    () => null,
    (error) => (error instanceof LinuxInstallError ? error.reason : error.code),
  );

test('a copy installs itself, mends its shortcut and is updated, and leaves nothing else', async () => {
  const author = createHome();
  expect(await author.run('1.2.0').inspect()).toMatchObject({ action: 'install', installedVersion: null });
  // Inspecting must only look: no file may exist until install is called.
  expect(author.installed()).toEqual([]);
  const installed = { supported: true, runningManaged: false, installedVersion: '1.2.0', error: false };
  expect(await author.run('1.2.0').install()).toEqual({ ...installed, action: null });
  expect(author.installed()).toEqual(FILES);
  expect(statSync(author.at(IMAGE)).mode & 0o777).toBe(0o700);
  expect(author.read(LAUNCHER)).toContain(`Exec="${author.at(IMAGE)}" -- %U\n`);

  rmSync(author.at(LAUNCHER));
  // An unchanged modification time shows that the repair restored the launcher without writing the
  // image again.
  const { mtimeMs } = statSync(author.at(IMAGE));
  expect((await author.run('1.2.0').inspect()).action).toBe('repair');
  await author.run('1.2.0').install();
  expect(statSync(author.at(IMAGE)).mtimeMs).toBe(mtimeMs);

  // Keywords are among the keys that a launcher may gain, so the update must accept this text and
  // keep it exactly as it is.
  const edited = `${author.read(LAUNCHER)}Keywords=novel;\n`;
  writeFileSync(author.at(LAUNCHER), edited);
  expect(await author.run('1.10.0').install()).toMatchObject({ action: null, installedVersion: '1.10.0' });
  expect(author.read(LAUNCHER)).toBe(edited);
  expect(author.read(IMAGE)).toContain('1.10.0');
  // Compared as text, 1.9.0 would come after 1.10.0. Compared by number it is older, so this copy
  // has nothing to offer.
  expect((await author.run('1.9.0').inspect()).action).toBe(null);
  expect(author.installed()).toEqual(FILES);
});

/** Makes the changes on disk fail from the `first` to the `last`, counted from 1. */
function trouble(first: number, last: number) {
  // An object rather than a plain number, so that the caller can read the final count after the
  // run.
  const count = { changes: 0 };
  const beforeChange = () => {
    count.changes += 1;
    // With 3 and 3, only the third change fails and the steps that undo the update can still work.
    // With 3 and infinity, everything from the third change on fails, undoing included, much as if
    // the process had been cut off.
    if (count.changes >= first && count.changes <= last) throw new Error('The disk does not answer.');
  };
  return { count, beforeChange };
}

test('an update that fails at any step leaves the old copy or the new one, never a mixture', async () => {
  const author = createHome();
  await author.run('1.2.0').install();
  const before = FILES.map(author.read);
  let step = 0;
  // The first value only lets the loop begin. Each round checks what the round before left behind,
  // then fails one change later, until an install succeeds.
  for (let reason: string | null = 'INSTALL_FAILED'; reason; ) {
    step += 1;
    expect(FILES.map(author.read)).toEqual(before);
    expect(author.installed()).toEqual(FILES);
    const { beforeChange } = trouble(step, step);
    reason = await reasonOf(author.run('1.3.0', { beforeChange }).install());
    expect([null, 'INSTALL_FAILED']).toContain(reason);
  }
  // Guards the test itself: if beforeChange were not called, the first round would succeed and the
  // loop would prove nothing.
  expect(step).toBeGreaterThan(10);
  expect(await author.run('1.3.0').inspect()).toMatchObject({ action: null, installedVersion: '1.3.0' });
});

test('an update cut off at any step leaves an image that runs, and the next start touches nothing', async () => {
  const author = createHome();
  await author.run('1.2.0').install();
  // The two texts that are allowed at any moment: the old image, and the same with the new version
  // in it. A half-written file would equal neither.
  const images = [author.read(IMAGE), author.read(IMAGE).replace('1.2.0', '1.3.0')];
  // Every round must start from the same installation, so a copy is kept outside .local and put
  // back at the end of the round.
  cpSync(author.at('.local'), author.at('Downloads/before'), { recursive: true });
  for (let step = 1, isCut = true; isCut; step += 1) {
    const { count, beforeChange } = trouble(step, Number.POSITIVE_INFINITY);
    await reasonOf(author.run('1.3.0', { beforeChange }).install());
    // Fewer changes than the step means that the fault was never reached: the update ran to its
    // end, and this is the last round.
    isCut = count.changes >= step;
    expect(images).toContain(author.read(IMAGE));
    expect(statSync(author.at(IMAGE)).mode & 0o777).toBe(0o700);
    expect(author.read(LAUNCHER)).toContain(author.at(IMAGE));
    const left = author.installed();
    // Whether this start succeeds or refuses is left open; it just may not add or remove a file.
    await reasonOf(author.run('1.3.0').install());
    expect(author.installed()).toEqual(left);
    rmSync(author.at('.local'), { recursive: true });
    cpSync(author.at('Downloads/before'), author.at('.local'), { recursive: true });
  }
});

test('a home that is reached through a link gets its installation under the name that its author knows', async () => {
  const author = createHome();
  const home = author.at('Downloads/ann');
  symlinkSync(author.home, home);
  expect(await author.run('1.2.0', { home }).install()).toMatchObject({ action: null });
  expect(author.installed()).toEqual(FILES);
  // The launcher must name the path through the link, not the folder that the link leads to.
  expect(author.read(LAUNCHER)).toContain(`Exec="${home}/${IMAGE}"`);
});

test.each([
  ['the author', 0o755, 0, true],
  ['an administrator', 0o755, 1, false],
  ['nobody, on a disk that knows no owners', 0o777, 0, false],
])('an AppImage of %s', async (_, mode, otherUser, mayInstall) => {
  const author = createHome();
  const [program, appImage] = [author.at('the-lorewick'), author.at('a.AppImage')];
  for (const path of [program, appImage]) writeFileSync(path, '');
  chmodSync(appImage, mode);
  const runtime = { platform: 'linux', arch: 'x64', packaged: true, packageName: 'the-lorewick' };
  // Adding 1 to the owner's number makes the file look like another user's, without the rights
  // that a real change of owner would need.
  const uid = statSync(appImage).uid + otherUser;
  const place = { appImage, appDir: author.home, programPath: program, uid };
  expect(await trustedAppImageSource({ ...runtime, ...place })).toBe(mayInstall ? appImage : null);
});

type Home = ReturnType<typeof createHome>;
const write = (path: string, text: string) => (author: Home) => {
  mkdirSync(dirname(author.at(path)), { recursive: true });
  writeFileSync(author.at(path), text);
};

test.each<[string, (author: Home) => unknown, string]>([
  ['a launcher that is not ours', write(LAUNCHER, '[Desktop Entry]\n'), 'UNRECEIPTED_INSTALLATION'],
  [
    'foreign files in the folder',
    write('.local/share/the-lorewick/novel.txt', 'Once'),
    'UNEXPECTED_INSTALL_DIRECTORY_CONTENT',
  ],
  [
    'a folder that leads elsewhere',
    (author) => {
      mkdirSync(author.at('.local'));
      symlinkSync(author.at('Downloads'), author.at('.local/share'));
    },
    'DIRECTORY_TYPE_UNSAFE',
  ],
  [
    'a folder that others may write into',
    (author) => {
      mkdirSync(author.at('.local/share'), { recursive: true });
      // The mode is set in a second step, because the umask would take bits away from a mode given
      // to mkdirSync.
      chmodSync(author.at('.local/share'), 0o777);
    },
    'DIRECTORY_PERMISSIONS_UNSAFE',
  ],
  ['another install under way', write('.local/share/the-lorewick/.install-lock', ''), 'EEXIST'],
])('%s stops the installation, and nothing changes', async (_, spoil, reason) => {
  const author = createHome();
  const copy = author.run('1.2.0');
  spoil(author);
  // Taken after the spoiling, so that the foreign files count as part of what must stay.
  const before = author.installed();
  expect(await reasonOf(copy.install())).toBe(reason);
  expect(author.installed()).toEqual(before);
});

test.each<[string, (author: Home) => unknown, string]>([
  [
    'an image that was changed',
    (author) => writeFileSync(author.at(IMAGE), 'x'),
    'MANAGED_IMAGE_HASH_MISMATCH',
  ],
  [
    'a launcher that starts something else',
    (author) =>
      writeFileSync(author.at(LAUNCHER), author.read(LAUNCHER).replace('Exec=', 'Exec=env LD_PRELOAD=x ')),
    'LAUNCHER_EXEC_MISMATCH',
  ],
  [
    'a receipt of another kind',
    (author) => writeFileSync(author.at(RECEIPT), '{}'),
    'RECEIPT_FIELDS_INVALID',
  ],
])('%s is never updated', async (_, spoil, reason) => {
  const author = createHome();
  // A sound installation comes first, so the single spoiled file is the only cause for the
  // refusal.
  await author.run('1.2.0').install();
  spoil(author);
  expect(await reasonOf(author.run('1.3.0').install())).toBe(reason);
});

test('neither the administrator nor a system folder gets an installation', async () => {
  const author = createHome();
  // Even inspecting is refused here, before any question of installing arises.
  expect(await reasonOf(author.run('1.2.0', { uid: 0 }).inspect())).toBe('SOURCE_CONTEXT_UNSAFE');
  expect(await reasonOf(author.run('1.2.0', { dataHome: '/usr/share' }).inspect())).toBe(
    'SYSTEM_TARGET_UNSAFE',
  );
});
