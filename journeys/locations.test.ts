/*
 * Builds and rearranges a tree of locations with mouse and keyboard, then links one location to
 * people, places and items. The helpers at the top find rows, fill dialogs and drag, and each
 * waits for the page to react before the next input is sent. Both tests start a workspace of their
 * own in the application they get from `sharedApplication`. What the page did is then compared
 * with rows read from the workspace's database.
 */
import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import type { Application } from './launch';
import { pressWithCtrl } from './writing';

type Page = Application['page'];

const press = (page: Page, name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
/**
 * Matches any element with this text, not only buttons, but only inside a dialog.
 */
const inDialog = (page: Page, name: string) => page.locator(`[role="dialog"] ::-p-text(${name})`).click();
/**
 * The text may be part of a longer one: "Marrow" would also find "Marrow Fen".
 */
const row = (name: string) => `[data-choose] ::-p-text(${name})`;
/**
 * Waits until no dialog is left, so it does not return while one of two stacked dialogs is still
 * open.
 */
const untilClosed = (page: Page) => page.waitForFunction(() => !document.querySelector('[role="dialog"]'));

/**
 * Two books are needed so that a location can move from one to the other. The second is added to
 * the project that the first call created, whose id comes from the returned snapshot.
 */
async function makeBooks(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { workspace, documents } = window.lorewick;
    const { snapshot } = await workspace.createFirstBook({ title: 'Low Water' });
    const projectId = snapshot.project?.id;
    if (!projectId) throw new Error('The project is missing.');
    await documents.createManuscript({ projectId, title: 'Saltmarrow' });
  });
  await page.reload({ waitUntil: 'load' });
}

/**
 * Types into whatever field the dialog has focused, which has to be the one for the name. Without
 * `book`, the dialog's own choice stands: "Harbour", added below "Orrinmere", ends up in "Low
 * Water" too. "Add sub-location" works on the current selection, so a new location has to become
 * selected: "Ferry steps", created right after "Harbour", is expected below it.
 */
async function create(page: Page, button: string, name: string, book?: string): Promise<void> {
  await press(page, button);
  await page.waitForSelector('[role="dialog"]');
  await page.keyboard.type(name);
  if (book) {
    // A select element is filled by the value of an option and not by its text, so the title of
    // the book is first translated into that value.
    const options = await page.$$eval('[role="dialog"] option', (all) =>
      all.map(({ text, value }) => ({ text, value })),
    );
    const value = options.find(({ text }) => text === book)?.value ?? '';
    await page.locator('[role="dialog"] ::-p-aria(Book scope)').fill(value);
  }
  await inDialog(page, 'Create');
  await untilClosed(page);
  // The dialog can close before the list shows the new location, and the next step may need its
  // row.
  await page.waitForSelector(row(name));
}

/** Drags with the mouse. A small first movement starts the browser's drag and drop. */
async function drag(page: Page, from: string, to: string): Promise<void> {
  // Gives a point 20 pixels from the left edge and halfway down: a box at x 10, y 100 with height
  // 30 gives (30, 115).
  const middle = async (selector: string) => {
    const box = await (await page.waitForSelector(selector))?.boundingBox();
    if (!box) throw new Error(`${selector} is not to be seen.`);
    return [box.x + 20, box.y + box.height / 2] as const;
  };
  const [x, y] = await middle(from);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 5, y + 5, { steps: 3 });
  await page.waitForSelector('[data-dragging]');
  // The target is measured only now, after the drag has begun, so one that appears or shifts
  // during a drag is still hit.
  await page.mouse.move(...(await middle(to)), { steps: 5 });
  // Releasing the button before the page has marked a target could drop the location nowhere.
  await page.waitForSelector('[data-over]');
  await page.mouse.up();
}

test('an author builds a world of places, rearranges it and loses nothing', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Places');
  await makeBooks(page);
  // Turns each location into one line, "name < parent (book)". The left joins keep locations
  // without a parent or a book, which show "-" and "all". "Marrow" with no parent in "Saltmarrow"
  // becomes "Marrow < - (Saltmarrow)".
  const world = async () => {
    const rows = await application.rows(
      `SELECT place.name, parent.name parent, book.title book FROM locations place
       LEFT JOIN locations parent ON parent.id = place.parent_location_id
       LEFT JOIN documents book ON book.id = place.manuscript_id ORDER BY place.name`,
    );
    return rows.map(({ name, parent, book }) => `${name} < ${parent ?? '-'} (${book ?? 'all'})`);
  };

  await page.locator('nav ::-p-text(Locations)').click();
  await create(page, 'Add location', 'Orrinmere', 'Low Water');
  await create(page, 'Add sub-location', 'Harbour');
  await create(page, 'Add sub-location', 'Ferry steps');
  await create(page, 'Add location', 'Marrow', 'Saltmarrow');
  expect(await world()).toEqual([
    'Ferry steps < Harbour (Low Water)',
    'Harbour < Orrinmere (Low Water)',
    'Marrow < - (Saltmarrow)',
    'Orrinmere < - (Low Water)',
  ]);

  // Moves locations below another one, to the top level, and into another book, which needs a confirmation.
  await drag(page, row('Ferry steps'), row('Orrinmere'));
  // `drag` returns as soon as the mouse button is up, which may be before the move is stored, so
  // the database is read repeatedly until it matches.
  await expect.poll(world).toContain('Ferry steps < Orrinmere (Low Water)');
  // "Ferry steps" has just left "Harbour", so "Harbour" moves alone and keeps its book.
  await drag(page, row('Harbour'), '[data-drop="root-end"]');
  await expect.poll(world).toContain('Harbour < - (Low Water)');
  await drag(page, row('Orrinmere'), row('Marrow'));
  // "Orrinmere" goes from "Low Water" to "Saltmarrow" and takes "Ferry steps" along, which is the
  // one sub-location counted here. After the confirmation both have the new book, while "Harbour"
  // stays in the old one.
  await page.waitForSelector('[role="dialog"] ::-p-text(1 sub-location.)');
  await inDialog(page, 'Move all');
  await expect
    .poll(world)
    .toEqual([
      'Ferry steps < Orrinmere (Saltmarrow)',
      'Harbour < - (Low Water)',
      'Marrow < - (Saltmarrow)',
      'Orrinmere < Marrow (Saltmarrow)',
    ]);

  // Edits a location by keyboard. An unsaved change keeps the window open, and Escape asks before it discards one.
  await page.locator(row('Harbour')).click();
  // "Marrow" follows "Harbour" in the list, so one step down selects it. The next line waits for
  // its details, because "Edit location" applies to the selection.
  await page.keyboard.press('ArrowDown');
  await page.waitForSelector('section[aria-label="Marrow"]');
  await press(page, 'Edit location');
  await page.waitForSelector('[role="dialog"]');
  // The leading space matters: the text is added to the existing name and gives "Marrow Fen".
  await page.keyboard.type(' Fen');
  // Calls the page's function without closing the window, so the edit dialog stays open for the
  // steps below.
  expect(await page.evaluate('__lorewickUnloadRefused()')).toBe(true);
  await page.keyboard.press('Escape');
  await page.waitForSelector('[role="dialog"] ::-p-text(Unsaved Location changes)');
  await page.keyboard.press('Escape'); // closes only the question about unsaved changes
  await page.waitForFunction(() => document.querySelectorAll('[role="dialog"]').length === 1);
  await page.keyboard.press('Escape');
  await page.waitForSelector('[role="dialog"] ::-p-text(Unsaved Location changes)');
  // Two steps with Tab reach the button that saves, as the stored name below proves. This depends
  // on the order of the buttons in the question.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await untilClosed(page);
  expect(await world()).toContain('Marrow Fen < - (Saltmarrow)');

  await page.locator(row('Orrinmere')).click();
  // "Orrinmere" lies between "Marrow Fen" and "Ferry steps". Deleting it with this choice moves
  // "Ferry steps" up one level, so it is not deleted along with its parent.
  await press(page, 'Delete location');
  await inDialog(page, 'Move sub-locations to the parent');
  await untilClosed(page);
  expect(await world()).toEqual([
    'Ferry steps < Marrow Fen (Saltmarrow)',
    'Harbour < - (Low Water)',
    'Marrow Fen < - (Saltmarrow)',
  ]);
});

test('a place has its people, its events and the ways from it, and leads to what is kept there', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Ways');
  const book = await application.makeBook('Ebb');
  // `place` holds the project and manuscript ids, which are spread into each record to put it in
  // the same book. "Orrinmere" is saved before the event, because the event needs its id.
  await page.evaluate(async (place) => {
    const { characters, items, locations, plugins, timeline } = window.lorewick;
    const { location } = await locations.save({ ...place, name: 'Orrinmere', atmosphere: 'Salt and tar.' });
    await locations.save({ ...place, name: 'Marrow' });
    const texts = { description: '', biography: '', personality: '', appearance: '', goals: '', fears: '' };
    const others = { flaws: '', arc: '', povNotes: '', aliases: '', tags: '', color: '' };
    await characters.save({ ...place, ...texts, ...others, name: 'Ysa Marrec', role: 'minor' });
    await items.save({ ...place, name: 'Lamp' });
    const event = { title: 'The bell rings', description: '', eventDate: 'Winter' };
    await timeline.save({ ...place, ...event, primaryLocationId: location.id });
    // With this plugin off, clicking the linked character further down has to show a notice
    // instead of opening a page.
    await plugins.setEnabled({ pluginId: 'feature:characters', enabled: false });
  }, book);
  await page.reload({ waitUntil: 'load' });
  const openTab = (name: string) => page.locator(`main [role="tab"]::-p-text(${name})`).click();
  // Types the name into a search field and picks the entry from the list in the same form.
  const choose = async (field: string, name: string) => {
    await page.locator(`main ::-p-aria(${field}[role="textbox"])`).fill(name);
    await page.locator(`main form li ::-p-text(${name})`).click();
  };

  await page.locator('nav ::-p-text(Locations)').click();
  await page.locator(row('Orrinmere')).click();
  await openTab('Details');
  await page.waitForSelector('main ::-p-text(Salt and tar.)');
  await openTab('Events');
  await page.waitForSelector('main ::-p-text(The bell rings)');
  await openTab('People');
  await press(page, 'Add');
  await choose('Search character…', 'Ysa Marrec');
  await press(page, 'Add to cast');
  await page.waitForSelector('main li ::-p-text(resident)');
  await page.locator('main li ::-p-text(Ysa Marrec)').click();
  const notice = '::-p-text(Enable Characters in Plugins to open linked characters.)';
  await page.waitForSelector(notice);
  await press(page, 'Dismiss');
  await page.waitForSelector(notice, { hidden: true });

  await openTab('Story links');
  await press(page, 'Add');
  await choose('Search location…', 'Marrow');
  await press(page, 'Add connection');
  await page.waitForSelector('main li ::-p-text(adjacent)');
  await press(page, 'Link');
  await page.locator('main ::-p-aria(Link[role="combobox"])').fill('item');
  await choose('Search target…', 'Lamp');
  await press(page, 'Add link');
  await page.waitForSelector('main li b::-p-text(Lamp)');
  // Sorting by creation time gives the links in the order in which the steps above made them. The
  // link to the item has no label, hence its null.
  const linked = `SELECT target_type AS target, label FROM links ORDER BY created_at`;
  expect(await application.rows(linked)).toEqual([
    { target: 'character', label: 'resident' },
    { target: 'location', label: 'adjacent' },
    { target: 'item', label: null },
  ]);

  // Opens the page of the linked item, first with a click on the link and then through the search.
  const isShown = () => page.waitForSelector('main article h2::-p-text(Lamp)');
  await page.locator('main li b::-p-text(Lamp)').click();
  await isShown();
  await press(page, 'Go back');
  await page.waitForSelector(row('Orrinmere'));
  // Going back first makes sure that the item's page seen next was opened by the search and not
  // left from the click.
  await pressWithCtrl(page, 'k');
  await page.keyboard.type('Lamp');
  await page.locator('[role="option"]::-p-text(Lamp)').click();
  await isShown();
  await page.locator('main article > header ::-p-aria(Delete[role="button"])').click();
  await application.answerQuestion('Delete');
  await page.waitForSelector('main ::-p-text(No Items in this book yet.)');
  // Deleting the item also has to remove the link to it, which leaves two of the three.
  expect(await application.rows(linked)).toHaveLength(2);
  expect(await application.rows('SELECT name FROM items')).toEqual([]);
});
