/*
 * Checks how figures marked data-author-image are rebuilt, found, removed and put back in a text
 * held as an HTML string, along with the width, alignment and file path rules they depend on.
 * Expected texts are compared as whole strings, so the order of attributes counts as well as their
 * values. Removal and return are tested as a pair: stripAuthorImagesFromHtml gives the shortened
 * text and a list of what it took out, and reducing that list with putAuthorImageBack must restore
 * the text.
 */
import { describe, expect, test } from 'vitest';
import {
  buildFullPageImageContent,
  clampImageWidthPercent,
  extractAuthorImageFilePaths,
  normalizeAuthorImageBlocksInHtml,
  parseAuthorMediaFilePath,
  putAuthorImageBack,
  resolveAuthorImageAlignChange,
  stripAuthorImagesFromHtml,
  toAuthorMediaUrl,
} from './authorImage';

/**
 * The img already has the style that a rebuilt figure is expected to give it, so in the cases that
 * use it the figure's own start tag is all that changes.
 */
const IMAGE =
  '<img src="a.png" style="width: 100%; height: auto; max-width: 100%;"><figcaption></figcaption>';
const figure = (attributes: string, inner = IMAGE) => `<figure ${attributes}>${inner}</figure>`;

describe('figures rebuilt for previews and exports', () => {
  // Explicit data attributes decide the layout, and classes and style are read where these are
  // absent. In the third case the style names max-width: 100% before width: 40%, and the result
  // must be 40, so max-width may not be mistaken for the width.
  const cases: [name: string, before: string, after: string][] = [
    [
      'a wrapping image keeps what identifies it',
      figure(
        'data-author-image="" data-media-id="m" data-file-path="a.png" data-align="left" data-wrap="text" data-width-percent="50" class="old" style="width: 50%"',
      ),
      figure(
        'data-author-image="" data-media-id="m" data-file-path="a.png" class="author-image-block author-image-block--left author-image-block--wrap" style="width: 50%;" data-align="left" data-wrap="text" data-width-percent="50"',
      ),
    ],
    [
      'a full image is drawn at 100 whatever width it remembers',
      figure('data-author-image="" data-align="full" data-width-percent="60"'),
      figure(
        'data-author-image="" class="author-image-block author-image-block--full" style="width: 100%;" data-align="full" data-wrap="none" data-width-percent="100"',
      ),
    ],
    [
      'classes and the last width say the layout when nothing else does',
      figure('data-author-image class="author-image-block--right" style="max-width: 100%; width: 40%"'),
      figure(
        'data-author-image class="author-image-block author-image-block--right" style="width: 40%;" data-align="right" data-wrap="none" data-width-percent="40"',
      ),
    ],
    [
      'a full-page image keeps its own classes',
      figure('data-author-image="true" class="book-full-page-image book-full-page-image--bleed"'),
      figure(
        'data-author-image="true" class="book-full-page-image book-full-page-image--bleed author-image-block author-image-block--full" style="width: 100%;" data-align="full" data-wrap="none" data-width-percent="100"',
      ),
    ],
    [
      'an alternative text may hold ">" and words that look like attributes',
      figure('data-author-image', `<img alt="Oslo > Bergen class=" src='b.png' style="border: 0"/>`),
      figure(
        'data-author-image class="author-image-block author-image-block--center" style="width: 100%;" data-align="center" data-wrap="none" data-width-percent="100"',
        `<img alt="Oslo > Bergen class=" src='b.png' style="width: 100%; height: auto; max-width: 100%;" />`,
      ),
    ],
  ];
  test.each(cases)('%s', (_, before, after) => {
    // The figure without the mark and the paragraphs around must come through unchanged.
    const html = `<p>Before</p><figure><b>no author image</b></figure>${before}<p>After</p>`;
    const rebuilt = normalizeAuthorImageBlocksInHtml(html);
    expect(rebuilt).toBe(html.replace(before, after));
    // A second rebuild must change nothing, or classes and styles would pile up each time a text
    // passes through.
    expect(normalizeAuthorImageBlocksInHtml(rebuilt)).toBe(rebuilt);
  });
});

// Widths are rounded to whole percents and kept from 20 to 100: 33.4 becomes 33, while 0 is raised
// to 20 and 150 lowered to 100.
test.each([
  [0, 20],
  [19.5, 20],
  [33.4, 33],
  [99.5, 100],
  [150, 100],
])('width %d counts as %d', (width, clamped) => expect(clampImageWidthPercent(width)).toBe(clamped));

// The values are the current alignment, wrapping and width, then the alignment chosen. Choosing
// full again leaves it for the centre: a remembered 40 comes back, but 100 would look no different
// from full, so 75 is used. The other cases expect no width in the result.
test.each([
  [
    'full twice returns to the old width',
    'full',
    'none',
    40,
    'full',
    { align: 'center', wrap: 'none', widthPercent: 40 },
  ],
  [
    'full twice without an old width gives 75',
    'full',
    'none',
    100,
    'full',
    { align: 'center', wrap: 'none', widthPercent: 75 },
  ],
  [
    'a centred image moved to a side lets text flow',
    'center',
    'none',
    40,
    'left',
    { align: 'left', wrap: 'text' },
  ],
  ['the other side keeps wrapping off', 'left', 'none', 40, 'right', { align: 'right', wrap: 'none' }],
  ['the centre has no text beside it', 'left', 'text', 40, 'center', { align: 'center', wrap: 'none' }],
] as const)('%s', (_, currentAlign, currentWrap, currentWidthPercent, nextAlign, expected) => {
  expect(
    resolveAuthorImageAlignChange({ currentAlign, currentWrap, currentWidthPercent, nextAlign }),
  ).toEqual(expected);
});

test('a file path survives its media address, and a malformed address does not throw', () => {
  // The space, the Greek letters and the percent sign each need escaping in an address and must
  // come back as they were.
  const path = '/home/Άννα/my maps/50%.png';
  expect(parseAuthorMediaFilePath(toAuthorMediaUrl(path))).toBe(path);
  expect(parseAuthorMediaFilePath(path)).toBe(path);
  // The percent sign here starts no valid escape, on which decodeURIComponent throws a URIError.
  // The path is expected just as it stands.
  expect(parseAuthorMediaFilePath('lorewick-media://asset/50%.png')).toBe('50%.png');
});

describe('the images of a text', () => {
  // The ampersand and the quotation marks in this path can't stand as they are in a quoted
  // attribute, so the tests below also show that they are escaped and read back.
  const page = buildFullPageImageContent('/home/Tom & Ann/"map".png', {
    altText: 'A map',
    printExtent: 'bleed',
    verticalAlign: 'center',
  });
  // Three author images, whose paths are written plainly, as a media address and with escaped
  // characters. The last line holds two decoys: a paragraph that merely mentions the attribute,
  // and a figure without the mark.
  const html = [
    '<p>One</p><figure class="x" data-author-image="" data-media-id="m1" data-file-path="/a.png"><img></figure>',
    `<figure data-author-image data-file-path="${toAuthorMediaUrl('/ä b.png')}"><img></figure>${page}`,
    '<p>data-file-path="/not/in/a/tag.png"</p><figure><img></figure>',
  ].join('');

  test('are found under the paths that their files have', () => {
    // The doubled text holds each image twice, yet each path is listed once, in the order of first
    // appearance.
    expect(extractAuthorImageFilePaths(html + html)).toEqual([
      '/a.png',
      '/ä b.png',
      '/home/Tom & Ann/"map".png',
    ]);
  });

  test('go one by one, and take nothing else with them', () => {
    const one = stripAuthorImagesFromHtml(html, ({ mediaId }) => mediaId === 'm1');
    expect(one.removed).toHaveLength(1);
    expect(one.html).toBe(html.replace(/<figure class="x".*?<\/figure>/, ''));
    // The callback gets the path as the file has it, not as the attribute spells it.
    const other = stripAuthorImagesFromHtml(html, ({ filePath }) => filePath === '/home/Tom & Ann/"map".png');
    expect(other.html).toBe(html.replace(page, ''));
    expect(one.removed.reduce(putAuthorImageBack, one.html)).toBe(html);
    const all = stripAuthorImagesFromHtml(html, () => true);
    expect(all.removed.reduce(putAuthorImageBack, all.html)).toBe(html);
  });

  test('return to their place after a page break, after code and at the start of a quotation', () => {
    const map = figure('data-author-image=""');
    // In each case something other than a closed paragraph comes right before the image. The
    // quotation is left open, so that the image directly follows its start tag.
    for (const before of [
      '<div data-page-break="true"></div>',
      '<pre><code>a</code></pre>',
      '<blockquote>',
    ]) {
      const text = `<p>Ebb.</p>${before}${map}<p>Flood.</p>`;
      const { html, removed } = stripAuthorImagesFromHtml(text, () => true);
      expect(removed.reduce(putAuthorImageBack, html)).toBe(text);
    }
  });

  test('return to their place though their author has written on, and another image is still gone', () => {
    const [map, ship] = ['map', 'ship'].map((id) => figure(`data-author-image="" data-media-id="${id}"`));
    const text = `<p>Ebb.</p><p>Low water.</p>${map}<p>Then</p>${ship}<p>Flood.</p>`;
    const withoutMap = stripAuthorImagesFromHtml(text, ({ mediaId }) => mediaId === 'map');
    // The ship is taken from a text that has already lost the map, so its entry knows nothing of
    // the map.
    const withoutBoth = stripAuthorImagesFromHtml(withoutMap.html, () => true);
    // Both edits fall in paragraphs next to an image, the one before the map and the one after the
    // ship, so an exact match of the old surroundings would fail.
    const written = withoutBoth.html
      .replace('Low water.', 'Low water, at last.')
      .replace('Flood', 'High water');
    // The map goes back first, while the ship is still gone. The ship then has to find its place
    // in a text that has the map again.
    const back = [...withoutMap.removed, ...withoutBoth.removed].reduce(putAuthorImageBack, written);
    expect(back).toBe(`<p>Ebb.</p><p>Low water, at last.</p>${map}<p>Then</p>${ship}<p>High water.</p>`);
  });
});
