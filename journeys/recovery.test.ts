import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ownApplication } from './application';
import type { Application } from './launch';
import { PIXEL, readDatabase, removeFolder, temporaryFolder } from './launch';

const REGISTRY = 'the-lorewick-workspaces.json';
let data: string;
const at = (...names: string[]) => join(data, ...names);

beforeEach(() => {
  data = temporaryFolder();
});
afterEach(() => removeFolder(data));

/** Runs a task in the application, then closes the window. */
async function run<T>(task: (page: Application['page']) => Promise<T>): Promise<T> {
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: data });
  const result = await task(application.page);
  await application.pressClose();
  expect(await host.ended).toBe(0);
  return result;
}

const firstRequest = () =>
  window.lorewick.documents.getInitialDocument().then(
    ({ workspacePath }) => workspacePath,
    (error: Error) => error.message,
  );

test('two libraries without a registry: nothing is opened until the author chooses', async () => {
  await run((page) => page.evaluate(() => window.lorewick.project.create({ name: 'Novel' })));
  cpSync(at('workspaces/default'), at('the-lorewick-workspace'), { recursive: true });
  rmSync(at(REGISTRY));

  const legacy = at('the-lorewick-workspace');
  await run(async (page) => {
    expect(await page.evaluate(firstRequest)).toContain('multiple nonempty libraries were found');
    const { candidates, librarySafetyFailedChecks } = await page.evaluate(() =>
      window.lorewick.recovery.getStatus(),
    );
    expect(librarySafetyFailedChecks).toEqual(['G1']);
    expect(candidates.map(({ id, state }) => [id, state])).toEqual([
      ['legacy', 'nonempty'],
      ['managed:default', 'nonempty'],
    ]);
    expect(existsSync(at(REGISTRY))).toBe(false);
    const answer = await page.evaluate((path) => window.lorewick.recovery.openWorkspace(path), legacy);
    expect(answer).toMatchObject({ ok: true, snapshot: { workspacePath: legacy } });
  });
  expect(await run((page) => page.evaluate(firstRequest))).toBe(legacy);
});

test.each([
  ['a damaged database', (library: string) => writeFileSync(join(library, 'lorewick.db'), 'x'.repeat(9000))],
  [
    'a restore that was cut short',
    (library: string) => {
      rmSync(join(library, 'lorewick.db'));
      writeFileSync(join(library, '.restore-journal.json'), '{}');
    },
  ],
])('%s is never replaced by an empty library, which begins in a folder of its own', async (_, spoil) => {
  await run((page) => page.evaluate(() => window.lorewick.project.create({ name: 'Novel' })));
  const library = at('workspaces/default');
  spoil(library);
  const file = join(library, 'lorewick.db');
  const before = existsSync(file) && readFileSync(file, 'utf8');

  await run(async (page) => {
    expect(await page.evaluate(firstRequest)).toContain('Config active workspace is corrupted');
    expect(
      await page.evaluate((path) => window.lorewick.recovery.openWorkspace(path), library),
    ).toMatchObject({
      ok: false,
    });
    expect(await page.evaluate(() => window.lorewick.recovery.restoreLatestBackup())).toMatchObject({
      ok: false,
    });
    await page.locator('::-p-text(Start an empty workspace…)').click();
    await page.locator('::-p-text(Confirm: start empty)').click();
    await page.waitForFunction(() =>
      window.lorewick.documents.getInitialDocument().then(
        () => true,
        () => false,
      ),
    );
  });
  expect(await run((page) => page.evaluate(firstRequest))).toBe(at('workspaces/default-2'));
  expect(existsSync(file) && readFileSync(file, 'utf8')).toBe(before);
});

test('a lost library comes back from a damaged backup, which says what it lacks', async () => {
  const picture = at('Harbour.png');
  const backup = await run(async (page) => {
    writeFileSync(picture, PIXEL);
    await page.evaluate(async (file) => {
      const { project, media, workspace, analytics } = window.lorewick;
      const { snapshot } = await project.create({ name: 'Novel' });
      await media.import({ projectId: snapshot.project?.id ?? '', filePaths: [file] });
      // No backup can be made during the onboarding.
      await workspace.markOnboardingComplete();
      await analytics.setConsent(false);
    }, picture);
    await page.reload({ waitUntil: 'load' });
    await page.locator('::-p-text(No books yet.)').wait();
    return page.evaluate(async () => (await window.lorewick.workspace.createBackup()).backup.path);
  });
  rmSync(join(backup, 'media'), { recursive: true });
  rmSync(at('workspaces/default/media'), { recursive: true }); // otherwise the restore would take the picture from there
  rmSync(at('workspaces/default/lorewick.db'));

  await run(async (page) => {
    await page.locator('::-p-text(as far as can be told: “Harbour”)').wait();
    await page.locator('::-p-text(Restore this backup)').click();
    await page.locator('::-p-text(missing in it, or have changed: “Harbour”)').wait();
    expect(await page.evaluate(firstRequest)).toBe(at('workspaces/default'));
  });
  const names = readDatabase(at('workspaces/default/lorewick.db'), 'SELECT name FROM projects');
  expect(names).toContainEqual({ name: 'Novel' });
});
