import { expect, test } from 'vitest';
import type { Size } from '../../database/media/images';
import { DocxBuildState, htmlToDocxParagraphs } from './blocks';

test('a picture keeps its width in a list and in a quotation', async () => {
  const figure =
    '<figure data-author-image="" data-width-percent="40"><img src="a.png"><figcaption></figcaption></figure>';
  const picture = { data: Buffer.alloc(0), type: 'png', width: 1000, height: 500 } as const;
  const shown: Size[] = [];
  const state = new DocxBuildState(async (_, sizeShown) => {
    shown.push(sizeShown(picture));
    return picture;
  });
  const html = `${figure}<ul><li><p>a</p>${figure}</li></ul><blockquote>${figure}</blockquote>`;
  await htmlToDocxParagraphs(html, state);
  expect(shown).toEqual(Array(3).fill({ width: 208, height: 104 }));
});
