/*
 * Works through the page of a book with mouse and keyboard, and compares the outcome with rows of
 * the database. The first test edits title, description, goal, authors and research. The second
 * builds an outline with a part, adds a book type and sets and removes covers. What an author
 * would need other pages for, such as names and locations, is saved through the bridge first, and
 * the page is then reloaded to show it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { PIXEL, removeFolder, temporaryFolder } from './launch';
import { isOpen, pressWithCtrl } from './writing';

test('an author sets a book up on its page', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Book page');
  await page.evaluate(async () => {
    const { snapshot } = await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
    const projectId = snapshot.project?.id ?? '';
    for (const name of ['Anna', 'Boris']) await window.lorewick.authors.save({ projectId, name });
  });
  await page.reload({ waitUntil: 'load' });
  const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
  const openTab = (name: string) => page.locator(`::-p-aria(${name}[role="tab"])`).click();
  const heading = (title: string) => page.waitForSelector(`h1::-p-text(${title})`);

  await page.waitForSelector('header input');
  await pressWithCtrl(page, 'k');
  await page.keyboard.type('Low Water');
  await page.locator('[role="option"]::-p-text(Low Water)').click();
  await heading('Low Water');

  // The click on "Save" also takes the focus from the title: title and description are saved at the same time.
  await press('Edit description');
  await page.keyboard.type('Once a month the sea shows a road.');
  await press('Edit title');
  await pressWithCtrl(page, 'a');
  await page.keyboard.type('Ebb');
  await press('Save');
  await heading('Ebb');

  await openTab('Overview');
  await page.locator('input[type="number"]').fill('50000');
  await page.keyboard.press('Enter');
  await page.waitForSelector('::-p-text(Goal saved.)');
  // The boxes are clicked in one go below, and one that isn't drawn yet would be missed. Boris was
  // saved last, so his label is awaited.
  await page.waitForSelector('label::-p-text(Boris)');
  await page.evaluate(() => {
    // Only labels with an avatar belong to authors. Clicking inside the page reaches both boxes
    // without scrolling to them.
    for (const box of document.querySelectorAll<HTMLElement>('label:has([class*=avatar]) input')) box.click();
  });

  await openTab('Research');
  await press('New Research');
  await isOpen(page, 'New Research');
  await page.click('[aria-label="Go back"]');
  await heading('Ebb');
  await page.waitForSelector('h3::-p-text(New Research)');
  await press('Delete New Research');
  await application.answerQuestion('Delete');
  await page.waitForSelector('::-p-text(No research yet.)');

  // The query has no condition, so it also shows that the deleted research document has left no
  // row, and that title and description both arrived although they were saved at once.
  const books = await application.rows('SELECT title, content, word_goal FROM documents');
  expect(books).toEqual([
    { title: 'Ebb', content: '<p>Once a month the sea shows a road.</p>', word_goal: 50000 },
  ]);
  expect(await application.rows('SELECT count(*) AS credits FROM document_authors')).toEqual([
    { credits: 2 },
  ]);
});

test('an author arranges a book, and gives it covers and a kind of its own', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Arranged book');
  const ids = await application.makeBook('Ebb', 'Flood');
  await page.evaluate((book) => window.lorewick.locations.save({ ...book, name: 'Orrinmere' }), ids);
  await page.reload({ waitUntil: 'load' });
  const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
  // Waits until the outline has exactly these rows in this order. Title and count run together in
  // the text of a row, so an empty chapter Ebb reads "Ebb0 words". Waiting is needed because the
  // list is redrawn after each change.
  const lists = (...rows: string[]) =>
    page.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll('main [data-id] > button')].map((row) => row.textContent).join() ===
        wanted,
      {},
      rows.join(),
    );
  const middleOf = async (title: string) => {
    const row = await page.waitForSelector(`main [data-id] > button::-p-text(${title})`);
    const box = await row?.boundingBox();
    if (!box) throw new Error(`${title} is not listed.`);
    // Vertically this is the exact middle, which for a row at 200 with a height of 40 is 220.
    // Horizontally it is a fixed distance from the left edge, on the row itself.
    return [box.x + 60, box.y + box.height / 2] as const;
  };
  await press('Books');
  await page.locator('main ::-p-text(Low Water)').click();

  // A chapter that is dropped on the middle of a part is moved into it.
  await press('Add');
  await page.locator('[role="menuitem"]::-p-text(New part)').click();
  await lists('Ebb0 words', 'Flood0 words', 'Part I0 chapters');
  await page.mouse.move(...(await middleOf('Flood')));
  await page.mouse.down();
  const [x, y] = await middleOf('Part I');
  // A drag is recognized by movement, so the pointer approaches in steps: 4 and 2 pixels above the
  // middle, and then on it.
  for (const step of [4, 2, 0]) await page.mouse.move(x, y - step);
  // The button is released only when the page marks the row as a target to drop into. Released
  // earlier, the chapter could land beside the part.
  await page.waitForSelector('main [data-drop="inside"]');
  await page.mouse.up();
  // A chapter inside a part is listed below it, so Flood still comes last. The count of the part
  // shows that it was moved in.
  await lists('Ebb0 words', 'Part I1 chapter', 'Flood0 words');
  await press('Part details');
  await page.waitForSelector('[role="dialog"]');
  // Nothing is clicked first: the dialog has to put the focus into its field by itself.
  await page.keyboard.type('The Salt Road');
  await page.keyboard.press('Enter');
  await lists('Ebb0 words', 'Part IThe Salt Road · 1 chapter', 'Flood0 words');
  // The selector matches each row, and the first match gets the focus, which is Ebb.
  await page.focus('main [data-id] > button');
  await page.keyboard.down('Alt');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.up('Alt');
  // One step down takes Ebb past the heading of the part and into it, before Flood. The count
  // rises from 1 to 2.
  await lists('Part IThe Salt Road · 2 chapters', 'Ebb0 words', 'Flood0 words');

  await press('Edit book type');
  await press('Manage types');
  await press('Add type');
  await page.keyboard.type('Saga');
  await page.keyboard.press('Enter');
  await press('Done');
  await press('Saga');
  // Looks for the name directly beside the edit button, because "Saga" could also be on the page
  // as a choice in the list of types.
  await page.waitForSelector(
    '::-p-xpath(//main//span[.="Saga"]/following-sibling::button[@aria-label="Edit book type"])',
  );

  await page.locator('::-p-aria(Overview[role="tab"])').click();
  const folder = temporaryFolder();
  const picture = join(folder, 'Harbour.png');
  writeFileSync(picture, PIXEL);
  application.answerDialogs({ answer: [picture] });
  for (const cover of ['Front Cover', 'Spine', 'Back Cover']) {
    await press(`Choose from Library · ${cover}`);
    // Only the first cover uploads the file. The others pick the same picture from the library,
    // where it is called "Harbour" after its file name.
    await press(cover === 'Front Cover' ? 'Upload new' : 'Harbour');
    // The button is disabled until a picture is selected, so the selector passes over it until
    // then.
    await page.locator('[role="dialog"] button:not(:disabled)::-p-text(Insert selected)').click();
    await page.waitForSelector(`main img[alt="${cover}"]`);
  }
  removeFolder(folder);
  // The back cover stays, to show that removing one cover leaves the others alone.
  for (const cover of ['Front Cover', 'Spine']) {
    await press(`Remove · ${cover}`);
    await page.waitForSelector(`main img[alt="${cover}"]`, { hidden: true });
  }
  // The button has no name to search by here, so it is found by its place after the header with
  // the title "Locations".
  await page.locator('::-p-xpath(//main//header[h3="Locations"]/following-sibling::button)').click();
  await page.waitForSelector('main [data-choose] ::-p-text(Orrinmere)');

  // The front cover has a column of its own, while spine and back are inside the JSON of the
  // layout settings. The back is stored as the id of an image, which the inner query turns into
  // its title.
  const [book] = await application.rows(
    `SELECT manuscript_kind AS kind, cover_image_path AS front, layout_settings ->> '$.bookCovers.spine' AS spine,
       (SELECT title FROM media_assets WHERE id = layout_settings ->> '$.bookCovers.back') AS back
     FROM documents WHERE type = 'manuscript'`,
  );
  expect(book).toEqual({
    kind: expect.stringMatching(/^custom:/),
    front: null,
    spine: null,
    back: 'Harbour',
  });
  // The join keeps only documents whose parent is a part, so a chapter left outside would be
  // missing from the result.
  const pages = `SELECT page.title, part.subtitle AS part FROM documents page
    JOIN documents part ON part.id = page.parent_id AND part.type = 'part' ORDER BY page.sort_order`;
  expect(await application.rows(pages)).toEqual([
    { title: 'Ebb', part: 'The Salt Road' },
    { title: 'Flood', part: 'The Salt Road' },
  ]);
});
