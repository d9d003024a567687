/*
 * Works through the pages for events, organizations, items and secrets with mouse and keyboard,
 * and then compares the database with what was typed. startBook prepares a workspace with one
 * book, handsOn turns the page into short actions, and its reads function waits until the list on
 * screen equals an expected string. Many steps follow each other before the previous field is
 * known to be saved, which is where words could get lost. The first test uses the shared
 * application, while the second has its own because it closes the window.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownApplication, sharedApplication } from './application';
import { type Application, readDatabase } from './launch';

type Page = Application['page'];

/** Functions that use the page's buttons, fields and rows as an author does. */
function handsOn(page: Page) {
  // Searches only in main, so an entry of the same name in the sidebar is not hit. open does the
  // opposite and looks only in aside.
  const named = (name: string, role: string) => page.locator(`main ::-p-aria(${name}[role="${role}"])`);
  return {
    open: (section: string) => page.locator(`aside ::-p-aria(${section}[role="button"])`).click(),
    press: (name: string) => named(name, 'button').click(),
    row: (name: string) => page.locator(`main li ::-p-text(${name})`).click(),
    /** Waits until the focus is in the name field, as for a new record. */
    isInName: () => page.waitForFunction(() => document.activeElement?.matches('main article input')),
    /** Replaces the text of a field. */
    async type(label: string, text: string) {
      // Three clicks select the text that is already in the field, so typing replaces it.
      await named(label, 'textbox').click({ count: 3 });
      await page.keyboard.type(text);
    },
    // Joins the texts of the matching elements with commas and waits for an exact match, which
    // checks number, order and wording at once. Title and date of a row run together: two events
    // read "The bell ringsWinter,Ilo drownsWinter".
    reads: (selector: string, text: string) =>
      page.waitForFunction(
        (where, wanted) =>
          [...document.querySelectorAll(where)].map((element) => element.textContent).join() === wanted,
        {},
        selector,
        text,
      ),
  };
}

async function drag(page: Page, from: string, to: string): Promise<void> {
  const middle = async (name: string) => {
    const box = await (await page.waitForSelector(`main li ::-p-text(${name})`))?.boundingBox();
    if (!box) throw new Error(`${name} is not to be seen.`);
    return [box.x + 20, box.y + box.height / 2] as const;
  };
  const [x, y] = await middle(from);
  await page.mouse.move(x, y);
  await page.mouse.down();
  // A short move with the button down starts the drag. The target is measured only after it, so a
  // shift of the rows up to then is taken into account.
  await page.mouse.move(x + 5, y + 5, { steps: 3 });
  await page.mouse.move(...(await middle(to)), { steps: 5 });
  // The page marks the place to drop on with data-over. Releasing the button earlier could let go
  // over nothing.
  await page.waitForSelector('[data-over]');
  await page.mouse.up();
}

async function startBook(application: Application): Promise<void> {
  await application.startWorkspace('Records');
  await application.page.evaluate(() => window.lorewick.workspace.createFirstBook({ title: 'Low Water' }));
  await application.page.reload({ waitUntil: 'load' });
}

test('an author keeps events, organizations and items, and loses no word of them', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const { open, press, row, type, reads, isInName } = handsOn(page);
  await startBook(application);

  // The title of a new event has the focus. The author can go on typing while the previous field is being saved.
  await open('Events');
  for (const title of ['The bell rings', 'Ilo drowns', 'Ysa steers away']) {
    await press('Add');
    // The keys go to whatever has the focus. Without this wait the title could end up in a field
    // of the previous event.
    await isInName();
    await page.keyboard.type(title);
    await type('When', 'Winter');
  }
  // Only the last event gets this value, so the filter further down has to leave exactly that one.
  await type('Importance', 'High');
  const events = 'main li button';
  await reads(events, 'The bell ringsWinter,Ilo drownsWinter,Ysa steers awayWinter');
  await drag(page, 'Ysa steers away', 'The bell rings');
  await reads(events, 'Ysa steers awayWinter,The bell ringsWinter,Ilo drownsWinter');
  // Moves an event down twice, without waiting for the host in between.
  await page.focus(events);
  await page.keyboard.down('Alt');
  await page.keyboard.press('ArrowDown');
  await page.waitForFunction(() => document.activeElement?.textContent?.startsWith('Ysa'));
  await page.keyboard.press('ArrowDown');
  await page.keyboard.up('Alt');
  await reads(events, 'The bell ringsWinter,Ilo drownsWinter,Ysa steers awayWinter');
  await page.locator('main select[aria-label="Importance"]').fill('High');
  await reads(events, 'Ysa steers awayWinter');
  await press('Delete Ysa steers away');
  expect(await application.answerQuestion('Delete')).toBe(
    'Delete "Ysa steers away"? This cannot be undone and removes their connections.',
  );
  await page.locator('main select[aria-label="Importance"]').fill('');
  await reads(events, 'The bell ringsWinter,Ilo drownsWinter');
  // An event stays in the list when it is shared with all books, and when it is assigned to one book again.
  const scope = page.locator('::-p-aria(Book scope[role="combobox"])');
  await row('Ilo drowns');
  // The empty value shares the event with all books. The filter "series" then shows it alone, as
  // the other event still belongs to a book.
  await scope.fill('');
  await page.locator('main select[aria-label="Books"]').fill('series');
  await reads(events, 'Ilo drownsWinter');
  await scope.click();
  for (const key of ['End', 'Enter'] as const) await page.keyboard.press(key);
  await reads(events, 'The bell ringsWinter,Ilo drownsWinter');

  // Selects another organization while a field still has the focus and isn't saved.
  await open('Locations');
  await press('Organizations');
  await press('Add');
  await isInName();
  await page.keyboard.type('Guild');
  // "Guild" is still in a focused field when the next record is made. The list has to show the new
  // record first and keep the name just typed.
  await press('Add');
  await reads('main li button', 'Unnamed Organization,Guild');
  await isInName();
  await page.keyboard.type('Watch');
  await page.locator('main article [contenteditable="true"]').click();
  await page.keyboard.type('To keep the tide book.');
  await row('Guild');
  await page.waitForSelector('main article h2 input[value="Guild"]');
  // The click on "Guild" took the focus from the text of "Watch". Coming back shows whether that
  // text was kept.
  await row('Watch');
  await page.waitForSelector('main article [contenteditable="true"] ::-p-text(To keep the tide book.)');

  // An item is saved only with "Save". Leaving the page with unsaved changes asks first.
  await open('Items');
  await press('New Item');
  await page.keyboard.type('Lamp');
  await page.keyboard.press('Enter');
  await type('Status', 'Lit');
  // "Lit" has been typed but not saved, so this click opens the question instead of leaving at
  // once.
  await open('Home');
  await page.locator('[role="dialog"] button ::-p-text(Save)').click();
  // The closed dialog is the sign that saving is done; the rows are read from the database only
  // after it.
  await page.waitForSelector('[role="dialog"]', { hidden: true });

  expect(await application.rows('SELECT title, event_date FROM timeline_events ORDER BY sort_order')).toEqual(
    [
      { title: 'The bell rings', event_date: 'Winter' },
      { title: 'Ilo drowns', event_date: 'Winter' },
    ],
  );
  expect(await application.rows('SELECT name, purpose FROM organizations ORDER BY name')).toEqual([
    { name: 'Guild', purpose: '' },
    { name: 'Watch', purpose: 'To keep the tide book.' },
  ]);
  // The status is kept inside the JSON of custom_fields, and ->> takes it out as plain text.
  expect(await application.rows("SELECT name, custom_fields ->> 'status' status FROM items")).toEqual([
    { name: 'Lamp', status: 'Lit' },
  ]);
});

test('the window closes over a secret that is still being written, and keeps it', async () => {
  const { application, host } = await ownApplication();
  const { page } = application;
  const { open, press, isInName } = handsOn(page);
  await startBook(application);
  await open('Locations');
  await press('Secrets');
  await press('Add');
  await isInName();
  await page.keyboard.type('Who answers');
  // Asked for before the close, as the page cannot answer afterwards. The name field still has the
  // focus, and its text has not been confirmed as saved.
  const { activePath } = await page.evaluate(() => window.lorewick.workspace.listDirectories());
  await application.pressClose();
  await host.ended;
  const secrets = readDatabase(join(activePath, 'lorewick.db'), 'SELECT title FROM secrets');
  expect(secrets).toEqual([{ title: 'Who answers' }]);
});
