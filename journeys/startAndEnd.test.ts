/*
 * Checks how the application starts, closes, recovers from killed processes and gives up, mostly
 * by watching the host process: its exit code, its output and the database it leaves behind. A
 * test prepares a state in the page or in the data folder, often by putting a hook on window that
 * is called while the window closes, and then closes the window, sends a signal or starts another
 * host. Awaiting host.ended yields the exit code and also marks the moment from which the database
 * can be read and the folder used by the next start.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { builtFolder, ownApplication } from './application';
import { Application, launch, readDatabase, removeFolder, startHost, temporaryFolder } from './launch';
import { enterText, openDocument } from './writing';

const folders: string[] = [];
/**
 * Remembers the folder as soon as it is made, so it is removed even when the test fails halfway.
 */
function folder(): string {
  folders.push(temporaryFolder());
  return folders.at(-1) as string;
}
// splice(0) empties the list while handing over its content, so a folder is not removed again
// after the next test.
afterEach(() => folders.splice(0).forEach(removeFolder));

test('a first start makes a library, shows it, and ends with its window', async () => {
  // The folder "new" does not exist yet, so the start has to create it as well as the library in
  // it.
  const dataFolder = join(folder(), 'new');
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: dataFolder });
  const snapshot = await application.page.evaluate(() => window.lorewick.documents.getInitialDocument());
  expect(snapshot.projects).toEqual([]);
  await application.pressClose();
  expect(await host.ended).toBe(0);
  const database = join(dataFolder, 'workspaces/default/lorewick.db');
  expect(readDatabase(database, 'PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
});

test('what the page writes at the last moment is on disk', async () => {
  const dataFolder = folder();
  const environment = { LOREWICK_USER_DATA_PATH: dataFolder };
  const { application, host } = await ownApplication(environment);
  await application.page.evaluate(() => {
    Object.assign(window, {
      // The closing window waits for the promise of this hook. It writes to two places:
      // localStorage, which the browser keeps, and the library, which the host writes. Both have
      // to work until the hook is done.
      __lorewickFlushPendingSave: async () => {
        localStorage.setItem('journey', 'kept');
        await window.lorewick.project.create({ name: 'The last words' });
      },
    });
  });
  await application.pressClose();
  expect(await host.ended).toBe(0);
  const database = join(dataFolder, 'workspaces/default/lorewick.db');
  expect(readDatabase(database, 'SELECT name FROM projects')).toContainEqual({ name: 'The last words' });

  // localStorage can only be read from within a page, so this half of the check needs a second
  // start on the same folder.
  const again = await ownApplication(environment);
  expect(await again.application.page.evaluate(() => localStorage.getItem('journey'))).toBe('kept');
  await again.application.pressClose();
  await again.host.ended;
});

test('a window that is closed while it saves for a reload closes', async () => {
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: folder() });
  await application.page.evaluate(() => {
    // The save takes 1000 ms and the reload starts at once, so the close after 300 ms falls in the
    // middle of it. The timer around the reload lets evaluate return before the page goes away.
    window.__lorewickFlushPendingSave = () => new Promise((resolve) => setTimeout(resolve, 1000));
    setTimeout(() => location.reload());
  });
  await new Promise((resolve) => setTimeout(resolve, 300));
  await application.pressClose();
  expect(await host.ended).toBe(0);
});

test('a window that was closed maximised opens so', async () => {
  const dataFolder = folder();
  const environment = { LOREWICK_USER_DATA_PATH: dataFolder };
  // Returns the session along with windowId and bounds, because changing the window needs the
  // session and the id together.
  const windowOf = async ({ page }: Application) => {
    const cdp = await page.createCDPSession();
    return { cdp, ...(await cdp.send('Browser.getWindowForTarget')) };
  };
  const first = await ownApplication(environment);
  const { cdp, windowId } = await windowOf(first.application);
  await cdp.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } });
  await first.application.pressClose();
  await first.host.ended;

  const again = await ownApplication(environment);
  expect((await windowOf(again.application)).bounds.windowState).toBe('maximized');
  await again.application.pressClose();
  await again.host.ended;
});

test('a form that could not be saved keeps the window, also against a reload and a quit', async () => {
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: folder() });
  const { page } = application;
  await page.evaluate(() => {
    const refuse = (event: Event) => event.preventDefault();
    Object.assign(window, {
      // Simulates a form whose save fails while the window closes.
      __lorewickFlushPendingSave: async () => {
        // From here on the page refuses to be left. The data attribute tells the test that the
        // close has got as far as this hook.
        addEventListener('beforeunload', refuse);
        document.body.dataset.journey = 'failed';
      },
      finishForm() {
        removeEventListener('beforeunload', refuse);
        delete window.__lorewickFlushPendingSave;
      },
    });
  });
  await application.pressClose();
  await page.waitForSelector('[data-journey="failed"]');
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await new Promise((resolve) => setTimeout(resolve, 500));
  await application.pressClose();
  // A reload, a second close and this signal all meet the same refusal. The project created
  // afterwards shows that page and host both still answer.
  host.process.kill('SIGTERM');
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await page.evaluate(() => window.lorewick.project.create({ name: 'Still open' }))).toBeTruthy();
  // Takes away the refusal and the hook, so that the next signal can end the application.
  await page.evaluate('finishForm()');
  host.process.kill('SIGTERM');
  expect(await host.ended).toBe(0);
});

test('an application that is told to end while it asks something ends, and keeps the last words', async () => {
  const { application, host } = await ownApplication();
  const { page } = application;
  await application.startWorkspace();
  await application.makeBook('Ebb', 'Neap');
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await enterText(page);
  // The test does not wait for this text to be saved. It is still fresh when the signal arrives,
  // and the end of the application has to bring it to disk.
  await page.keyboard.type('Low water');
  await page.locator('aside ::-p-text(Neap)').hover();
  await page.locator('[aria-label="Delete Neap"]').click();
  await page.waitForSelector('[role="dialog"]');
  // Only the running page can tell the path, so it is asked for before the signal.
  const { activePath } = await page.evaluate(() => window.lorewick.workspace.listDirectories());
  host.process.kill('SIGTERM');
  expect(await host.ended).toBe(0);
  const chapters = "SELECT title, content FROM documents WHERE type = 'chapter' ORDER BY title";
  // "Neap" must still be there: ending the application while the question is open does not count
  // as a yes. Its content does not matter here.
  expect(readDatabase(join(activePath, 'lorewick.db'), chapters)).toEqual([
    { title: 'Ebb', content: '<p>Low water</p>' },
    { title: 'Neap', content: expect.any(String) },
  ]);
});

test('unsaved text that cannot be saved keeps the window until the author gives it up', async () => {
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: folder() });
  await application.page.evaluate(() => {
    // The hook answers true for good, so waiting or saving cannot clear it. Only an answer to the
    // dialog lets the window go.
    Object.assign(window, { __lorewickHasPendingSave: () => true });
  });
  await application.pressClose();
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(host.process.exitCode).toBeNull();
  // Nothing in the page has changed since the first attempt. The close now succeeds because the
  // dialog gets an answer.
  application.answerDialogs({ title: 'The Lorewick', answer: 1 });
  await application.pressClose();
  expect(await host.ended).toBe(0);
});

test('text that a sync program has replaced by an older version keeps the window while no copy can be made', async () => {
  const dataFolder = folder();
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: dataFolder });
  const library = join(dataFolder, 'workspaces/default');
  const [file, backups] = [join(library, 'lorewick.db'), join(library, 'backups')];
  // These bytes are from before the project "Saved" existed, so the file that is written back
  // later does not contain it.
  const older = readFileSync(file);
  await application.page.evaluate(() => window.lorewick.project.create({ name: 'Saved' }));
  writeFileSync(file, older);
  rmSync(backups, { recursive: true });
  symlinkSync('/proc', backups); // a folder that exists, but in which no file can be created
  await application.pressClose();
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(host.process.exitCode).toBeNull();
  // Removes the link and not what it points to. The folder is then missing, so the application has
  // to make it again for the copy. The copy holds "Saved", which the older file lacks.
  rmSync(backups);
  await application.pressClose();
  expect(await host.ended).toBe(0);
  const [copy = ''] = readdirSync(backups);
  expect(readDatabase(join(backups, copy), 'SELECT name FROM projects')).toEqual([{ name: 'Saved' }]);
});

test('a second start shows the running application and leaves', async () => {
  // Uses launch and connects to the page only after the second start has come and gone, which also
  // shows that the first window can still be reached.
  const { dataFolder, devtoolsPort, host, ...address } = await launch(builtFolder(), {
    LOREWICK_USER_DATA_PATH: folder(),
  });
  const second = startHost(builtFolder(), { LOREWICK_USER_DATA_PATH: dataFolder });
  expect(await second.ended).toBe(0);
  // A host that opens a window prints "ready". Empty output means that this one opened none.
  expect(second.output()).toBe('');
  expect(host.process.exitCode).toBeNull();
  const application = await Application.connect({ ...address, dataFolder, devtoolsPort });
  await application.pressClose();
  expect(await host.ended).toBe(0);
});

test('started again while the window still saves, the application opens once that has ended', async () => {
  const dataFolder = folder();
  const environment = { LOREWICK_USER_DATA_PATH: dataFolder };
  const { application, host } = await ownApplication(environment);
  const { page } = application;
  await page.evaluate(() => {
    const refuse = (event: Event) => event.preventDefault();
    Object.assign(window, {
      // The promise stays open until the test calls endSave, so the test decides how long the
      // closing takes. That endSave exists also tells that the hook has been entered, which is why
      // it is deleted before the second round.
      __lorewickFlushPendingSave: () => new Promise((resolve) => Object.assign(window, { endSave: resolve })),
      refuse: () => addEventListener('beforeunload', refuse),
      finishForm: () => removeEventListener('beforeunload', refuse),
    });
  });
  const startAgainWhileSaving = async () => {
    await application.pressClose();
    await page.waitForFunction('window.endSave');
    // Three starts compete for one folder. An exit code of null after three seconds means that
    // they still wait: while it is open whether the running window will close, they may neither
    // leave nor take over.
    const starts = [1, 2, 3].map(() => startHost(builtFolder(), environment));
    await new Promise((resolve) => setTimeout(resolve, 3000));
    expect(starts.map((start) => start.process.exitCode)).toEqual([null, null, null]);
    return starts;
  };

  // An unsaved form keeps the window open.
  const leaving = await startAgainWhileSaving();
  // The order matters: the refusal must be in place before endSave lets the closing go on, or the
  // window would be gone.
  await page.evaluate('refuse(); endSave(); delete window.endSave');
  // The window stayed, so the waiting starts have nothing to take over and leave with 0.
  expect(await Promise.all(leaving.map((start) => start.ended))).toEqual([0, 0, 0]);
  expect(host.process.exitCode).toBeNull();

  await page.evaluate('finishForm()');
  const starts = await startAgainWhileSaving();
  await page.evaluate('endSave()');
  expect(await host.ended).toBe(0);
  // This time the window did close, and exactly one of the three may replace it. The outputs of
  // all three together therefore hold a single "ready".
  await vi.waitFor(() => expect(starts.map((start) => start.output()).join('')).toBe('ready\n'), 20_000);
  // Two starts have left and the winner still runs. sort compares as text and puts 0 before null,
  // so it does not matter which of them won.
  await vi.waitFor(
    () => expect(starts.map((start) => start.process.exitCode).sort()).toEqual([0, 0, null]),
    20_000,
  );
  for (const start of starts) start.process.kill();
  // The folder must no longer be in use when afterEach removes it.
  await Promise.all(starts.map((start) => start.ended));
});

/**
 * Asks the browser for its processes over the DevTools protocol and kills the first one of the
 * wanted type. SIGKILL cannot be caught, so the process has no chance to save or to close its
 * window properly.
 */
async function killProcess({ browser }: Application, wanted: 'browser' | 'renderer'): Promise<void> {
  const session = await browser.target().createCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  process.kill(processInfo.find(({ type }) => type === wanted)?.id as number, 'SIGKILL');
}

test.each(['browser', 'renderer'] as const)(
  'a killed %s brings a new window, and the second time ends the application',
  async (wanted) => {
    const dataFolder = folder();
    const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: dataFolder });
    await application.page.evaluate(() => window.lorewick.project.create({ name: 'Before the crash' }));
    await killProcess(application, wanted);
    // This start falls into the time in which the window is being replaced. It has to leave
    // quietly, while the first host prints its second "ready".
    const second = startHost(builtFolder(), { LOREWICK_USER_DATA_PATH: dataFolder });
    await vi.waitFor(() => expect(host.output()).toBe('ready\nready\n'), 20_000);
    expect(await second.ended).toBe(0);
    expect(second.output()).toBe('');

    const again = await Application.connect(application.address);
    const { projects } = await again.page.evaluate(() => window.lorewick.documents.getInitialDocument());
    expect(projects.map(({ name }) => name)).toEqual(['Before the crash']);
    // This follows the first kill within a minute, so the host gives up with exit code 1 and a
    // reason instead of opening a third window.
    await killProcess(again, wanted);
    expect(await host.ended).toBe(1);
    expect(host.errors()).toContain('ended by itself twice within a minute');
  },
);

test.each(['browser', 'renderer'] as const)(
  'a %s that is killed while its window closes is not replaced',
  async (wanted) => {
    const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: folder() });
    await application.page.evaluate(() => {
      // This promise never settles, so the window stays in the middle of closing until its process
      // is killed. isSaving tells the test when that point is reached.
      const save = () => new Promise(() => Object.assign(window, { isSaving: true }));
      Object.assign(window, { __lorewickFlushPendingSave: save });
    });
    await application.pressClose();
    await application.page.waitForFunction('window.isSaving');
    await killProcess(application, wanted);
    expect(await host.ended).toBe(0);
    // One "ready" means that no second window was opened. The exit code is 0 here, unlike after a
    // repeated crash, because the window was meant to close.
    expect(host.output()).toBe('ready\n');
  },
);

test('after a killed host the next start shows the library again', async () => {
  const environment = { LOREWICK_USER_DATA_PATH: folder() };
  const first = await ownApplication(environment);
  await first.application.page.evaluate(() => window.lorewick.project.create({ name: 'Saved before' }));
  // The host cannot tidy up after SIGKILL. Whatever it leaves in the folder must not hinder the
  // next start.
  first.host.process.kill('SIGKILL');
  await first.host.ended;
  const { application, host } = await ownApplication(environment);
  const { projects } = await application.page.evaluate(() => window.lorewick.documents.getInitialDocument());
  expect(projects.map(({ name }) => name)).toEqual(['Saved before']);
  await application.pressClose();
  expect(await host.ended).toBe(0);
});

/** Creates a fake browser for which an administrator has forbidden remote debugging. */
function forbiddenBrowser(name = 'chromium'): string {
  const program = join(folder(), name);
  // The message goes to stderr, and the process then stays alive instead of failing, so its end
  // cannot be the sign of the refusal. exec replaces the shell with sleep, so a single kill ends
  // it.
  const script =
    '#!/bin/sh\necho "DevTools remote debugging is disallowed by the system admin." >&2\nexec sleep 60\n';
  writeFileSync(program, script, { mode: 0o755 });
  return program;
}

test('where one browser may not be used, the next one shows the window', async () => {
  // The fake stands first in PATH, so the name google-chrome leads to it before a real browser
  // further along.
  const PATH = `${dirname(forbiddenBrowser('google-chrome'))}:${process.env.PATH}`;
  const environment = { LOREWICK_USER_DATA_PATH: folder(), PATH };
  for (const refusals of [1, 0]) {
    const { application, host } = await ownApplication(environment);
    // Splitting at a word that occurs n times gives n + 1 parts. The first start reports one
    // refusal, which gives 2 parts, and the second reports none, which gives 1. Both use the same
    // data folder, so the second start no longer runs into the refused browser.
    expect(host.errors().split('disallowed')).toHaveLength(refusals + 1);
    await application.pressClose();
    expect(await host.ended).toBe(0);
  }
});

// The environments are functions, so that their folders are made while their own case runs. Made
// together with the table, they would be removed by afterEach after the first test, before these
// cases need them.
test.each([
  [
    'a data folder that cannot be written',
    () => {
      // Nothing can be created below a regular file, not even by root, for whom a write-protected
      // folder would be no obstacle.
      const file = join(folder(), 'file');
      writeFileSync(file, '');
      return { LOREWICK_USER_DATA_PATH: join(file, 'data') };
    },
    /file/,
  ],
  [
    'no browser',
    () => ({ LOREWICK_USER_DATA_PATH: folder(), LOREWICK_BROWSER: '/nowhere/chrome' }),
    /needs Chrome, Edge, Chromium or Brave/,
  ],
  [
    'a browser that may not be used',
    () => ({ LOREWICK_USER_DATA_PATH: folder(), LOREWICK_BROWSER: forbiddenBrowser() }),
    /administrator does not let other programs use the browser/,
  ],
])('%s ends the start with a reason', async (_, environment, reason) => {
  const host = startHost(builtFolder(), environment());
  expect(await host.ended).toBe(1);
  expect(host.errors()).toMatch(reason);
  expect(host.output()).toBe('');
});
