import { expect, test } from 'vitest';
import { openExternalLink } from './externalLinks';

test.each([
  ['mailto:a@b.c?subject=Hi&attach=/etc/passwd&CC=d@e.f', 'mailto:a@b.c?subject=Hi&CC=d@e.f'],
  ['mailto:a@b.c?%61ttach=/etc/passwd', 'mailto:a@b.c'],
  ['MAILTO:a@b.c?body=Why%3F?', 'mailto:a@b.c?body=Why%3F?'],
  ['https://a.org/?attach=1', 'https://a.org/?attach=1'],
  ['file:///etc/passwd', undefined],
])('of the address %s the system gets %s', async (address, given) => {
  const opened: string[] = [];
  expect(await openExternalLink(address, async (one) => opened.push(one))).toBe(given !== undefined);
  expect(opened[0]).toBe(given);
});
