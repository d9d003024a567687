import { expect, test } from 'vitest';
import { buildFullPageImageContent } from '../../shared/text/authorImage';
import { parsePortableYaml, portableName, portableYaml, safePath } from './format';
import { transformHtml } from './html';
import { Names } from './names';

test.each([
  ['Chapter: One?', 'Chapter- One-'],
  [' a \n b ', 'a b'],
  ['...', 'Untitled'],
  ['CON', '_CON'],
  ['Lpt1.txt', '_Lpt1.txt'],
  ['console', 'console'],
  ['50%2e', '50-2e'],
  ['n'.repeat(300), 'n'.repeat(200)],
  ['😀'.repeat(101), '😀'.repeat(100)],
])('the title %j becomes the name %j', (title, name) => expect(portableName(title)).toBe(name));

test('names stay apart where letter case does not count, and short enough for every disk', () => {
  const names = new Names();
  const titles = ['Draft', 'draft', 'DRAFT', 'ΦΩΣ', 'Φως'];
  expect(titles.map((title) => names.allocate('Notes', title))).toEqual([
    'Notes/Draft.md',
    'Notes/draft (2).md',
    'Notes/DRAFT (3).md',
    'Notes/ΦΩΣ.md',
    'Notes/Φως (2).md',
  ]);
  const greek = names.allocate('Notes', 'Ω'.repeat(300));
  expect(Buffer.byteLength(greek.slice('Notes/'.length))).toBeLessThanOrEqual(240);
  expect(() => names.allocate('n'.repeat(209), 'x')).toThrow('too deep');
});

test.each([
  ['Notes/a..md', true],
  ['Notes/a.', false],
  ['Notes/ a /b', false],
  ['Media/nul.png', false],
  ['x/%2E%2e/y', false],
  ['../x', false],
  ['/x', false],
  ['C:/x', false],
  ['a\\b', false],
  ['a//b', false],
  ['n'.repeat(221), false],
])('the path %j is safe: %s', (path, isSafe) => {
  const check = () => safePath(path);
  if (isSafe) expect(check).not.toThrow();
  else expect(check).toThrow();
});

test('private metadata reads back as it was written', () => {
  const record = { title: 'a\n"b" \u2028', none: null, list: [1, { x: '' }] };
  expect(portableYaml(record)).toBe('title: "a\\n\\"b\\" \\u2028"\nnone: null\nlist: [1,{"x":""}]\n');
  expect({ ...parsePortableYaml(portableYaml(record)) }).toEqual(record);
});

test.each(['', 'a: 1\na: 2', 'a:1', 'a: ', 'a: 1\r\nb: 2', 'a: yes', 'constructor: 1', '- 1'])(
  'the text %j is no metadata',
  (text) => expect(() => parsePortableYaml(text)).toThrow('incomplete, unsafe, or has been edited'),
);

const taken = (html: string) => transformHtml(html, (_, value) => value);
const mention = (more: string) =>
  `<span data-entity-mention="true" data-entity-type="item" data-entity-id="x"${more}>x</span>`;

test.each([
  ['a colour', '<p style="text-align: center; color: #333">x</p>', null],
  ['a font', '<p style="font-family: serif">x</p>', 'edited'],
  ['an address in a style', '<p style="background: url(x)">x</p>', 'edited'],
  ['a web address', '<a href="HTTPS://x.org">x</a>', null],
  ['a script address', '<a href=" JavaScript:x">x</a>', 'edited'],
  ['a hidden scheme', '<a href="java&#9;script:x">x</a>', 'edited'],
  ['a file address', '<a href="file:///x">x</a>', 'edited'],
  ['a frame', '<iframe></iframe>', 'Unsupported active formatting'],
  ['a drawing', '<svg></svg>', 'Unsupported active formatting'],
  ['a mention of nothing', '<span data-entity-mention="true">x</span>', 'edited'],
  ['a mention that contradicts itself', mention(' entityid="y"'), 'edited'],
  ['a button that is no mention', '<p role="button">x</p>', 'edited'],
])('a text with %s is taken or refused', (_, html, refusal) => {
  if (refusal) expect(() => taken(html)).toThrow(refusal);
  else expect(taken(html)).toBe(html);
});

test('what the editor writes twice is kept once', () =>
  expect(taken(mention(' entityid="x" role="button" tabindex="0"'))).toBe(mention('')));

test.each([
  [
    'a full-page image',
    buildFullPageImageContent('/a b.png', { printExtent: 'bleed', verticalAlign: 'top', altText: '"A"' }),
  ],
  [
    'a comment on a picture',
    '<figure data-author-image="" data-comment-id="c" data-wrap="text" data-width-percent="40"><img src="/a.png" alt="" style="width: 100%; height: auto; max-width: 100%;"><figcaption></figcaption></figure>',
  ],
  [
    'colours',
    '<p><span data-editor-text-color="sage" class="x"><span data-editor-highlight="rose">a</span></span></p>',
  ],
  [
    'breaks',
    '<hr data-separator="dotted"><div data-page-break="true"></div><p data-scene-break="true" data-scene-break-style="tilde">~</p>',
  ],
  ['an initial', '<p style="text-align: center" data-drop-cap="true">Once</p>'],
])('%s of the editor can travel', (_, html) => expect(() => taken(html)).not.toThrow());
