/*
 * Drives the settings pages of applications that each run on a temporary data folder of the test's
 * own. Both tests begin with start, which fills a library through window.lorewick and reloads the
 * page, and go on with small helpers that find controls by accessible name and role. The first
 * test compares what a second application on the same folder shows with what was set in the first.
 * The second takes a book through backup, deletion and restore, then a workspace from its creation
 * to its deletion. A host must have ended before its folder is opened again or removed.
 */
import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { ownApplication } from './application';
import { removeFolder, temporaryFolder } from './launch';
import { pressWithCtrl } from './writing';

/**
 * Name and role must both match, so a tab and a button with the same label stay apart. The name
 * goes into the selector as it is and must not contain a double quote.
 */
const named = (page: Page, role: string, name: string) =>
  page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
const press = (page: Page, name: string) => named(page, 'button', name).click();
const flip = (page: Page, name: string) => named(page, 'switch', name).click();
/**
 * Rejects when the text does not appear in time, so awaiting it is a check as well as a pause.
 */
const says = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`);

async function openTab(page: Page, name: string): Promise<void> {
  await press(page, 'Settings');
  await named(page, 'tab', name).click();
}

/**
 * Reads the state at once: $eval does not wait and rejects when the switch is absent, so the tab
 * that holds it must be open first.
 */
const isOn = (page: Page, name: string) =>
  page.$eval(
    `::-p-aria([name="${name}"][role="switch"])`,
    (element) => (element as HTMLInputElement).checked,
  );
const sections = (page: Page) => page.$eval('nav', (list) => list.textContent);

/** Starts with a library with one book. The onboarding is done, but the question about analytics is still open. */
async function start(dataFolder: string) {
  const { application, host } = await ownApplication({ LOREWICK_USER_DATA_PATH: dataFolder });
  const { page } = application;
  await page.evaluate(async () => {
    await window.lorewick.workspace.markOnboardingComplete();
    await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
  });
  // The page was loaded before the library changed, so it has to load again to show the book.
  await page.reload({ waitUntil: 'load' });
  return { application, host, page };
}

test('what an author sets is there again after a restart', async () => {
  const dataFolder = temporaryFolder();
  const first = await start(dataFolder);
  const { page } = first;
  await press(page, 'What is shared?');
  await page.waitForSelector('#settings-tab-privacy[aria-selected="true"]');
  await press(page, 'No thanks');

  await openTab(page, 'Appearance');
  await page.locator('[role="tabpanel"] button ::-p-text(Daylight)').click();
  await page.locator('[role="tabpanel"] button ::-p-text(Roboto Mono)').click();
  await flip(page, 'Increase contrast');
  await flip(page, 'Momentum');
  await flip(page, 'Author rank');
  await named(page, 'tab', 'Editor').click();
  await flip(page, 'Wide editor');
  await named(page, 'tab', 'AI').click();
  await press(page, 'Cloud / API');
  await named(page, 'textbox', 'API Key').fill('sk-journey');
  await press(page, 'Save');
  await says(page, 'Provider settings saved.');

  await press(page, 'Plugins');
  await says(page, 'Customize The Lorewick');
  // Disables two features at the same time, without waiting for the host in between.
  await page.evaluate(() => {
    // The switch is found through its label: from the text in <b> to that element's id, and from
    // there to the element whose aria-labelledby names it. Both clicks fall in one evaluate call,
    // so a save that overwrote the other one would bring a section back.
    for (const name of ['Items', 'Research']) {
      const label = [...document.querySelectorAll('main b')].find((text) => text.textContent === name);
      document.querySelector<HTMLElement>(`main [aria-labelledby="${label?.id}"]`)?.click();
    }
  });
  await expect.poll(() => sections(page)).not.toMatch(/Items|Research/);
  // The first host has to be gone before the next start, which would otherwise find the folder
  // still in use.
  await first.application.pressClose();
  expect(await first.host.ended).toBe(0);

  const again = await ownApplication({ LOREWICK_USER_DATA_PATH: dataFolder });
  const next = again.application.page;
  await openTab(next, 'Appearance');
  // The choices stand as data attributes on the root element: Daylight as light, Roboto Mono as
  // roboto-mono.
  expect(await next.$eval('html', ({ dataset }) => [dataset.theme, dataset.workspaceFont])).toEqual([
    'light',
    'roboto-mono',
  ]);
  expect(await isOn(next, 'Increase contrast')).toBe(true);
  // flip only toggles, so the expected values also fix the defaults: these two begin on and end
  // off, while "Increase contrast" begins off and ends on.
  expect([await isOn(next, 'Momentum'), await isOn(next, 'Author rank')]).toEqual([false, false]);
  expect(await sections(next)).not.toMatch(/Items|Research/);
  await named(next, 'tab', 'Editor').click();
  expect(await isOn(next, 'Wide editor')).toBe(true);
  expect(await next.evaluate(() => window.lorewick.ai.getProvider())).toMatchObject({
    baseUrl: 'https://api.deepseek.com',
    model: 'deepseek-chat',
  });
  await again.application.pressClose();
  expect(await again.host.ended).toBe(0);
  removeFolder(dataFolder);
});

test('a backup brings a book back, and workspaces come and go', async () => {
  const dataFolder = temporaryFolder();
  const { application, host, page } = await start(dataFolder);
  await press(page, 'No thanks');

  await openTab(page, 'Backups & Data');
  await press(page, 'Create backup');
  await says(page, 'Backup saved as');
  await page.evaluate(async () => {
    const { documents } = await window.lorewick.documents.getInitialDocument();
    await window.lorewick.documents.deleteDocument({ documentId: documents[0]?.id as string });
  });
  await press(page, 'Restore');
  // The button in the dialog has the same text as the one that opened it, so the search is limited
  // to the dialog.
  await page.locator('[role="dialog"] button::-p-text(Restore)').click();
  await says(page, 'Workspace restored.');
  await says(page, 'Low Water');

  await openTab(page, 'Backups & Data');
  await named(page, 'textbox', 'New workspace name').fill('Second');
  await press(page, 'Create workspace');
  // The new workspace begins with its own onboarding. For the first one, start had marked it as
  // complete.
  await press(page, 'English English');
  await press(page, 'Continue');
  await press(page, 'Continue');
  await press(page, 'Get started');
  await named(page, 'textbox', 'Title').fill('Ebb');
  await press(page, 'Create book');
  await press(page, 'Explore The Lorewick');

  await openTab(page, 'Backups & Data');
  // Presses a button in a workspace's row by keyboard, because toasts may cover it.
  const pressBeside = async (workspace: string, name: string) => {
    // The name may stand anywhere in the row's text, so it must not occur in another row.
    const row = `//li[contains(., "${workspace}")]`;
    const button = await page.waitForSelector(`::-p-xpath(${row}//button[@aria-label="${name}"])`);
    await button?.press('Enter');
  };
  await pressBeside('Second', 'Rename workspace');
  // Keys go to the element that has the focus. Once the field has it, the old name is selected, so
  // that "Drafts" replaces it instead of being added to it.
  await page.waitForSelector('[aria-label="Rename workspace"]:focus');
  await pressWithCtrl(page, 'a');
  await page.keyboard.type('Drafts');
  await page.keyboard.press('Enter');
  await page.waitForSelector('li ::-p-text(Drafts)');
  await pressBeside('Drafts', 'Delete workspace');
  expect(await application.answerQuestion('Delete')).toContain(
    'Its backups, and books exported into that folder, are deleted too.',
  );
  await says(page, 'Workspace deleted. Switched to another workspace.');
  await says(page, 'Low Water');
  // Only the first workspace may remain: the deleted one has to leave this list too, not just the
  // page.
  const { recent } = await page.evaluate(() => window.lorewick.workspace.listDirectories());
  expect(recent).toHaveLength(1);
  await application.pressClose();
  expect(await host.ended).toBe(0);
  removeFolder(dataFolder);
});
