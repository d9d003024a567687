import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults } from 'axe-core';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import { sharedApplication } from './application';

declare const axe: { run(context: Document, options: object): Promise<AxeResults> };

/** The screens in their order: where the button or tab that opens one is, its name, and a text that then appears. */
const SCREENS = [
  ['nav', 'Home', 'Welcome back'],
  ['nav', 'Books', 'Your library'],
  ['main', 'New Book', 'Add the basics'],
  ['nav', 'Characters', 'Ysa Marrec'],
  ['main', 'Add character', 'Basic information'],
  ['main', 'Ysa Marrec', 'No biography yet.'],
  ['main', 'Connections', 'Add connection'],
  ['nav', 'Items', 'Sextant'],
  ['main', 'New Item', 'Category / Type'],
  ['nav', 'Locations', 'Orrinmere'],
  ['main', 'Organizations', 'Pilots'],
  ['main', 'Secrets', 'Who answers'],
  ['nav', 'Events', 'The bell rings'],
  ['nav', 'Authors', 'Odile Varnmoor'],
  ['main', 'Add contributor', 'Biography'],
  ['nav', 'Stats & Journey', 'Story Starter'],
  ['main', 'Map', 'Foundations'],
  ['main', 'Stats', 'Writing insights'],
  ['nav', 'Notes', 'Pilots eat late'],
  ['nav', 'Research', 'Tide tables'],
  ['nav', 'Blog Posts', 'Your posts'],
  ['nav', 'Newsletters', 'Your issues'],
  ['nav', 'Graph View', 'Graph Settings'],
  ['nav', 'Library', 'All documents'],
  ['nav', 'Reference Library', 'Time and tide'],
  ['nav', 'Media', 'Import images'],
  ['nav', 'Tags', 'ferry'],
  ['main', 'New tag', 'Create tag'],
  ['nav', 'Settings', 'Language'],
  ['main', 'Appearance', 'Midnight'],
  ['main', 'Editor', 'Writing layout'],
  ['main', 'AI', 'Base URL'],
  ['main', 'Backups & Data', 'Workspace Backup'],
  ['main', 'Privacy', 'Anonymous usage analytics'],
  ['nav', 'Plugins', 'Workspace features'],
  ['nav', 'Activity', 'Workspace activity'],
  ['aside', 'About', 'Early supporters'],
  ['aside', 'Help', 'Feature guide'],
  ['nav', 'Books', 'Your library'],
  ['main', 'Low Water', 'Book structure'],
  ['main', 'Export', 'Choose location'],
  ['main', 'Overview', 'Story'],
  ['main', 'Structure', 'Ebb'],
  ['main', 'Ebb', 'Chapter details'],
  ['aside', 'Review', 'Style analysis'],
  ['aside', 'Preview', 'Front Cover'],
  ['aside', 'Comments', 'Which tide?'],
  ['aside', 'Notes', 'Chapter Notes'],
] as const;

/** Creates a book and records, so that the screens have something to show. */
const fillWorkspace = (page: Page) =>
  page.evaluate(async () => {
    const { workspace, documents, comments, tags, references, ...bridge } = window.lorewick;
    const { snapshot } = await workspace.createFirstBook({ title: 'Low Water' });
    const { workspacePath } = snapshot;
    for (const pluginId of ['feature:blog-posts', 'feature:newsletter-issues', 'graph-view', 'media'])
      await bridge.plugins.setEnabled({ pluginId, enabled: true });
    const book = snapshot.documents.find(({ type }) => type === 'manuscript');
    if (!book) throw new Error('The book is missing.');
    const { projectId } = book;
    const ids = { projectId, manuscriptId: book.id };
    const { document } = await documents.createChapter({ ...ids, title: 'Ebb' });
    await documents.saveDocument({ ...document, content: '<p>The tide went out.</p>', wordCount: 4 });
    await comments.create({ projectId, documentId: document.id, body: 'Which tide?', excerpt: 'tide' });
    await documents.createWorkspaceDocument({ projectId, type: 'note', title: 'Pilots eat late' });
    await documents.createWorkspaceDocument({ projectId, type: 'research', title: 'Tide tables' });
    const texts = { description: '', biography: '', personality: '', appearance: '', goals: '', fears: '' };
    const others = { flaws: '', arc: '', povNotes: '', aliases: '', tags: '', color: '' };
    await bridge.characters.save({ ...ids, ...texts, ...others, name: 'Ysa Marrec', role: 'protagonist' });
    await bridge.locations.save({ ...ids, name: 'Orrinmere' });
    await bridge.organizations.save({ ...ids, name: 'Pilots' });
    await bridge.secrets.save({ ...ids, title: 'Who answers', description: '' });
    await bridge.timeline.save({ ...ids, title: 'The bell rings', description: '', eventDate: 'Winter' });
    await bridge.items.save({ ...ids, name: 'Sextant' });
    await bridge.authors.save({ projectId, name: 'Odile Varnmoor' });
    await tags.create({ workspacePath, name: 'ferry', colorKey: 'blue' });
    const reference = { title: '', source: '', attribution: '', context: '', favorite: false, bookIds: [] };
    const content = 'Time and tide wait for no man.';
    await references.save({ ...reference, workspacePath, type: 'phrase', content });
  });

/** Clicks the button or tab with one of these names, or else the first one whose name begins with one. */
const press = (page: Page, within: string, ...names: string[]) =>
  page.waitForFunction(
    (container, wanted) => {
      const buttons = [...document.querySelectorAll<HTMLElement>(`${container} :is(button, a)`)]
        .filter((button) => button.checkVisibility())
        .map((button) => ({ button, label: button.ariaLabel ?? button.textContent.trim() }));
      const found =
        buttons.find(({ label }) => wanted.includes(label)) ??
        buttons.find(({ label }) => wanted.some((name) => label.startsWith(name)));
      found?.button.click();
      return found !== undefined;
    },
    { polling: 'raf' },
    within,
    names,
  );

/** Waits until the text is visible somewhere in the window. */
const shows = (page: Page, text: string) =>
  page.waitForFunction(
    (wanted) =>
      [...document.querySelectorAll('body *')].some(
        (element) =>
          [...element.childNodes].some((node) => node instanceof Text && node.data.includes(wanted)) &&
          element.checkVisibility(),
      ),
    { polling: 'raf' },
    text,
  );

/** Returns the accessibility errors that axe finds on the page, as "rule: element". */
const findViolations = (page: Page, options: object) =>
  page.evaluate(async (given) => {
    const { violations } = await axe.run(document, { resultTypes: ['violations'], ...given });
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`));
  }, options);

test('every screen can be used by everybody, in light and in dark', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const showIn = async (value: 'light' | 'dark') => {
    await page.emulateMediaFeatures([
      { name: 'prefers-color-scheme', value },
      { name: 'prefers-reduced-motion', value: 'reduce' }, // elements that still fade in have too little contrast
    ]);
    await page.waitForSelector(`[data-appearance="${value}"]`);
  };
  onTestFinished(async () => {
    await page.evaluate(() => localStorage.removeItem('lorewick-theme'));
    await page.emulateMediaFeatures();
  });
  await page.evaluate(() => localStorage.setItem('lorewick-theme', 'system'));
  await application.startWorkspace('Accessible');
  await showIn('light');
  await fillWorkspace(page);
  await page.reload({ waitUntil: 'load' });
  await page.evaluate(readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8'));

  const found: Record<string, string[]> = {};
  for (const [within, name, text] of SCREENS) {
    if (await page.$('[role="dialog"]')) await press(page, '[role="dialog"]', 'Cancel', 'Close');
    await press(page, within === 'nav' ? 'aside nav' : within, name);
    await shows(page, text).catch(() => {
      throw new Error(`"${name}" does not lead to "${text}".`);
    });
    // `label-content-name-mismatch` is off because a card's accessible name is its title, and not all of its text.
    const inLight = await findViolations(page, {
      rules: { 'label-content-name-mismatch': { enabled: false } },
    });
    await showIn('dark');
    const inDark = await findViolations(page, { runOnly: ['color-contrast'] });
    await showIn('light');
    if (inLight.length + inDark.length > 0) found[`${name}: ${text}`] = [...inLight, ...inDark];
  }
  expect(found).toEqual({});
});
