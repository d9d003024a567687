// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { EntityRichResolution } from '../../../shared/records';
import {
  buildCharacterSheetHtml,
  type CharacterSheetOptions,
  characterSheetFilename,
} from './characterSheet';
import { person } from './testCharacter';

const sheet = (change: Parameters<typeof person>[1], options?: Partial<CharacterSheetOptions>) => {
  const all = { locale: 'en' as const, ...options };
  const html = buildCharacterSheetHtml(person('<Ysa> "M"', change), all);
  return new DOMParser().parseFromString(html, 'text/html');
};
const texts = (page: Document, selector: string) =>
  [...page.querySelectorAll(selector)].map(({ textContent }) => textContent);
const rich = (value: string) =>
  ({ status: 'rich-valid', inputFormat: 'html', value }) as EntityRichResolution;

test('A sheet holds what was written, as text and never as markup', () => {
  const page = sheet(
    {
      description: 'One <b>line</b>\r\n \t\r\nand two\nmore',
      goals: '  ',
      secrets: 'Rope & lamp',
      aliases: 'Sal\nThe Pilot',
      tags: 'older',
      age: '38',
      customFields: { own: 'Sea', place: 'Pier', gone: 'Lost', empty: ' ' },
    },
    {
      bookLabel: 'Low Water',
      customDefinitions: [
        { id: 'own', label: 'Element', appliesTo: 'both' },
        { id: 'place', label: 'Port', appliesTo: 'location' },
      ],
    },
  );
  expect(page.title).toBe('<Ysa> "M"');
  expect(texts(page, 'h2')).toEqual(['Profile', 'Details']);
  expect([...page.querySelectorAll('.field p')].map((part) => part.innerHTML)).toEqual([
    'One &lt;b&gt;line&lt;/b&gt;',
    'and two<br>more',
    'Rope &amp; lamp',
  ]);
  expect(texts(page, '.meta')).toEqual(['Supporting · Alive', 'Low Water']);
  expect(texts(page, '.chip')).toEqual(['Sal', 'The Pilot']); // the aliases, without the outdated field `tags`
  expect(texts(page, 'dl > div')).toEqual(['Age / birth era38', 'ElementSea', 'placePier', 'goneLost']);
});

test.each([
  ['the formatted biography', rich('<p>From <em>here</em><script>x</script></p>'), ['From here']],
  ['none, when that is empty', rich('<p> </p>'), []],
  ['the plain one without it', null, ['Plain']],
])('A sheet shows %s', (_, biography, expected) => {
  expect(texts(sheet({ biography: 'Plain' }, { biography }), '.field p')).toEqual(expected);
});

test('A sheet says its language, or Greek capitals would keep their accents', () => {
  const page = sheet({ goals: 'x' }, { locale: 'el' });
  expect(page.documentElement.lang).toBe('el');
});

test('A sheet is named for its character', () =>
  expect(characterSheetFilename('Ysa  Marrec')).toBe('ysa-marrec-sheet.html'));
