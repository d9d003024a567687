import { expect, test, vi } from 'vitest';
import { showAsPage } from './messagePage';

const shown: string[] = [];
vi.mock('./open', () => ({
  openWithSystem: async (address: string) => shown.push(await (await fetch(address)).text()),
}));

test('a text reaches whatever browser the author has', async () => {
  await showAsPage('The Lorewick', 'It could not start.\nNo room in <Books & Co>.');
  expect(shown).toEqual([
    expect.stringContaining('<p>It could not start.</p><p>No room in &lt;Books &amp; Co>.</p>'),
  ]);
});
