/*
 * Plays one long session with the writing assistant against a fake AI service that runs inside the
 * test. The steps build on each other: the service is set up in the settings, its draft and its
 * rewriting go into the chapter, and the rows in the database are compared with what the author
 * accepted. The fake service picks its answer by phrases in the prompt, and near the end its
 * answers are replaced to delay one and to break the next. Its record of received requests then
 * shows which key was sent.
 */
import type { ServerResponse } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { type ModelRequest, startModelServer } from '../host/ai/testModelServer';
import type {} from '../interface/session/pageHooks';
import { sharedApplication } from './application';
import type { Application } from './launch';
import { enterText, isOpen, openDocument, pressWithCtrl } from './writing';

type Page = Application['page'];

/** Presses a button by keyboard, because a toast may cover it. */
async function press(page: Page, name: string): Promise<void> {
  const button = await page.waitForSelector(`::-p-aria(${name}[role="button"])`);
  // Enter on a disabled button does nothing, and no later step would press it again. The wait
  // covers buttons that are disabled while an answer is on its way.
  await page.waitForFunction((element) => !(element as HTMLButtonElement).disabled, {}, button);
  await button?.press('Enter');
}
/**
 * Makes the editor write its pending text now, so that a query of the database after it doesn't
 * have to wait for autosave. Without the hook in the page the call does nothing.
 */
const saved = (page: Page) => page.evaluate(() => window.__lorewickFlushPendingSave?.());
const KEY = 'sk-journey';

/** The answers of the fake AI service, which depend on the prompt. */
function answerOf({ body }: ModelRequest): string {
  const prompt: string = body.messages[0].content;
  if (prompt.includes('name a chapter')) return 'TITLE: The Bell\nDESCRIPTION: It rings at low water.';
  // The second paragraph is markup that would change the title of the window if it were inserted
  // as HTML. The chapter has to hold it as plain text.
  if (prompt.includes('Continue the scene:')) return 'A bell rang.\n\n<img src=x onerror="document.title=1">';
  return prompt.includes('Rewritten passage:') ? 'The sea left.' : 'Let it **ring** twice.';
}

test('an author sets up a service, drafts with it, and decides what comes into the chapter', async () => {
  const service = await startModelServer({
    '/v1/models': { data: [{ id: 'quill' }] },
    '/v1/chat/completions': (response, request) =>
      response.end(JSON.stringify({ choices: [{ message: { content: answerOf(request) } }] })),
  });
  // Registered before the first step that can fail, so the server is closed after a failed test
  // too.
  onTestFinished(() => service.close());
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Assistant');
  await application.makeBook('Chapter 1', 'Flood');
  await page.reload({ waitUntil: 'load' });

  // Sets up the AI service and its API key.
  await press(page, 'Settings');
  await page.locator('::-p-aria([name="AI"][role="tab"])').click();
  await press(page, 'Cloud / API');
  await page.locator('[type="password"]').fill(KEY);
  await page.locator('::-p-aria([name="Base URL"][role="textbox"])').fill(service.address);
  await page.locator('::-p-aria([name="Model"][role="textbox"])').fill('quill');
  await press(page, 'Test Connection');
  await page.waitForSelector('::-p-text(Connection successful.)');

  // A draft is shown beside the text, and inserted at its end only when the author wants it.
  await openDocument(page, 'Chapter 1');
  await enterText(page);
  await page.keyboard.type('The tide went out.');
  await press(page, 'Draft continuation');
  await page.waitForSelector('article ::-p-text(A bell rang.)');
  // The draft is visible at this point, yet the editor still holds only the typed sentence.
  expect(await page.$eval('.editor-prose', ({ textContent }) => textContent)).toBe('The tide went out.');
  await press(page, 'Insert into Chapter');
  // Three words come from "A bell rang." and three from the markup, which is split at its spaces:
  // "<img", "src=x" and the onerror part.
  await page.waitForSelector('::-p-text(6 words added.)');

  await saved(page);

  // Rewriting is only offered while the assistant, which shows its result, is visible.
  const offersRewriting = async () => {
    await press(page, 'Edit tools');
    // This entry is offered in each case, so its appearance shows that the menu is open. Only then
    // does a missing rewrite entry mean that it isn't offered, and not that the menu is still
    // being drawn.
    await page.waitForSelector('[role="menuitem"]::-p-text(Clean up text)');
    const item = await page.$('[role="menuitem"]::-p-text(Rewrite in my style)');
    await page.keyboard.press('Escape');
    return item !== null;
  };
  const showAssist = (assistant: boolean) =>
    page.evaluate((shown) => {
      localStorage.setItem('lorewick.editor-rail-preferences', JSON.stringify({ assistant: shown }));
      // A browser doesn't send the storage event to the window that made the change, so the page
      // is told by an event of its own.
      dispatchEvent(new Event('lorewick:editor-rail-preferences-changed'));
    }, assistant);
  await showAssist(false);
  expect(await offersRewriting()).toBe(false);
  await showAssist(true);
  // The preference still shows the assistant here. Focus mode alone has to be enough to withdraw
  // the offer.
  await press(page, 'Enter focus mode');
  expect(await offersRewriting()).toBe(false);
  await press(page, 'Exit focus mode');
  await enterText(page);
  await pressWithCtrl(page, 'Home');
  // The selection has to start in the first paragraph. Extending it before the caret has arrived
  // there would select other text.
  await page.waitForFunction(() => getSelection()?.anchorNode?.textContent === 'The tide went out.');
  await page.keyboard.down('Shift');
  for (let word = 0; word < 4; word++) await pressWithCtrl(page, 'ArrowRight');
  // Four steps by word reach the end of "out", and this one adds the full stop. Otherwise the old
  // full stop would stay behind the rewritten sentence.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.up('Shift');
  await press(page, 'Edit tools');
  await page.locator('[role="menuitem"]::-p-text(Rewrite in my style)').click();
  await press(page, 'Replace Selection');
  await page.waitForSelector('.editor-prose ::-p-text(The sea left.)');

  await press(page, 'Suggest title & description');
  await press(page, 'Use these');
  await isOpen(page, 'The Bell');
  await saved(page);
  const chapters = () =>
    application.rows(
      `SELECT title, subtitle, content FROM documents WHERE type = 'chapter' ORDER BY sort_order`,
    );
  // The blank line in the draft has become a paragraph break, and the angle brackets are stored as
  // entities. Flood is compared as well, to show that nothing went into the other chapter.
  expect(await chapters()).toEqual([
    {
      title: 'The Bell',
      subtitle: 'It rings at low water.',
      content: '<p>The sea left.</p><p>A bell rang.</p><p>&lt;img src=x onerror="document.title=1"&gt;</p>',
    },
    { title: 'Flood', subtitle: null, content: '' },
  ]);

  // Adds two memories about the book, and deletes one.
  for (const fact of ['The bell is cracked.', 'The bell is new.']) {
    await page.locator('[aria-label="Memory note"]').fill(fact);
    await press(page, 'Remember');
    await page.waitForSelector(`aside li ::-p-text(${fact})`);
  }
  const entry = await page.waitForSelector(
    '::-p-xpath(//aside//li[contains(., "The bell is new.")]//button)',
  );
  await entry?.press('Enter');
  await page.waitForSelector('aside ::-p-text(1 saved)');
  expect(await application.rows('SELECT content FROM ai_memories')).toEqual([
    { content: 'The bell is cracked.' },
  ]);

  // If the author goes to another chapter, the answer to an earlier question isn't shown.
  const asked = new Promise<ServerResponse>((resolve) => {
    // The service calls this function with the open response. Resolving the promise with it leaves
    // the request unanswered until the test ends it.
    service.answers['/v1/chat/completions'] = resolve;
  });
  await page.locator('[aria-label="AI prompt"]').fill('Why does it ring?');
  await press(page, 'Send prompt');
  // The question must have reached the service before the chapter changes, or there would be no
  // late answer to test.
  const late = await asked;
  await page.click('[aria-label="Next chapter"]');
  await isOpen(page, 'Flood');
  late.end('{"choices": [{"message": {"content": "Late."}}]}');

  service.answers['/v1/chat/completions'] = 'no answer';
  await press(page, 'Send prompt');
  await page.waitForSelector('[role="alert"] ::-p-text(quill could not generate a response.)');
  // The error of the second question is already on the page, and the late answer was sent before
  // that question was asked.
  expect(await page.$('article ::-p-text(Late.)')).toBeNull();
  // A set keeps each different header once, so a single request without the key, or with another
  // one, would make the sets differ.
  expect(new Set(service.received.map(({ headers }) => headers.authorization))).toEqual(
    new Set([`Bearer ${KEY}`]),
  );
  const known = await page.evaluate(async () =>
    JSON.stringify(await window.lorewick.documents.getInitialDocument()),
  );
  expect(known).not.toContain(KEY);
});
