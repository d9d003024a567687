// @vitest-environment jsdom
import { act } from 'react';
import { expect, test } from 'vitest';
import { createTranslator } from '../../i18n';
import { openHelpArticle } from '../../session/helpRequest';
import { button, click, drawPage, enter, field } from '../../standIn/testPage';
import { HelpPage } from './HelpPage';
import { helpCatalog, searchHelp } from './helpCatalog';

test.each([
  ['a key that only the list of shortcuts names', 'en', 'ESC', ['shortcuts']],
  ['a model from the table', 'en', 'qwen3.5:4b', ['ollama']],
  ['words that stand apart, in any order', 'en', 'laptops GEMMA4', ['ollama']],
  ['how something lost comes back', 'en', 'lost paragraph', ['workspaces', 'backups']],
  ['one word too many', 'en', 'laptops gemma4 dragon', []],
  ['Greek capitals, whose last sigma is an ordinary one', 'el', 'ΟΡΘΟΓΡΑΦΙΚΟ ΥΠΟΛΟΓΙΣΤΕΣ', ['privacy']],
  ['an accent that the text lacks', 'en', 'bookérly', ['book-formatting']],
] as const)('the search: %s', (_, locale, query, found) => {
  const entries = helpCatalog(createTranslator(locale), locale);
  expect(searchHelp(entries, query).map(({ id }) => id)).toEqual(found);
});

const title = () => document.querySelector('h1')?.textContent;

test('a help article requested by another page opens, also while the help page is open', async () => {
  openHelpArticle('terms');
  openHelpArticle('ollama');
  await drawPage(<HelpPage />);
  expect(title()).toBe('Local AI with Ollama');
  expect(document.activeElement?.textContent).toBe(title());

  await click(button('All help'));
  await enter(field('Search help…'), 'bookerly');
  expect(document.querySelector('[role="status"]')?.textContent).toBe('1');
  await act(async () => openHelpArticle());
  expect(field('Search help…').value).toBe('');
  await act(async () => openHelpArticle('shortcuts'));
  expect(title()).toBe('Keyboard shortcuts');

  await drawPage(<HelpPage />);
  expect(title()).toBe('Help & support');
});
