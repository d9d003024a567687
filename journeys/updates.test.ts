import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import { ownApplication } from './application';
import { removeFolder, temporaryFolder } from './launch';

const INSTALLER =
  'https://maker.example.invalid/the-lorewick/updates/The-Lorewick-9.0.0-linux-x86_64.AppImage';

const press = (page: Page, name: string) =>
  page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
const says = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`);

/** Creates a fake update feed, and a fake browser that only stores the addresses it should open. */
async function standIns() {
  const folder = temporaryFolder();
  const feed = createServer((_, response) => {
    const linux = { current: INSTALLER, architecture: 'x86_64' };
    response.end(JSON.stringify({ version: '9.0.0', downloads: { linux } }));
  });
  await new Promise<void>((resolve) => feed.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    feed.close();
    removeFolder(folder);
  });
  const opened = join(folder, 'opened');
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`, { mode: 0o755 });
  const standIn = join(folder, 'stand-in.json');
  const versionFeed = `http://127.0.0.1:${(feed.address() as AddressInfo).port}/version.json`;
  writeFileSync(standIn, JSON.stringify({ versionFeed }));
  return {
    environment: { LOREWICK_STAND_IN: standIn, PATH: `${folder}:${process.env.PATH}` },
    opened: () => (existsSync(opened) ? readFileSync(opened, 'utf8').trim().split('\n') : []),
  };
}

test('a newer version is offered once a run, and the browser downloads the installer for this machine', async () => {
  const { environment, opened } = await standIns();
  const { application } = await ownApplication(environment);
  const { page } = application;
  await application.startWorkspace();
  await page.evaluate(() => window.lorewick.workspace.createFirstBook({ title: 'Low Water' }));
  await page.reload({ waitUntil: 'load' });

  await says(page, 'Version 9.0.0 is available');
  await press(page, 'Not now');
  await press(page, 'About');
  await press(page, 'Check for updates');
  await says(page, 'Update available: v9.0.0');
  expect(await page.$('::-p-text(Version 9.0.0 is available)')).toBeNull();
  await press(page, 'Download update');
  await says(page, 'allow the file to run as a program');
  await expect.poll(opened).toEqual([INSTALLER]);
});
