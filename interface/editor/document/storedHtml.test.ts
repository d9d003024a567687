// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { createRichTextExtensions } from '../schema/createRichTextExtensions';
import { createDocumentExtensions } from '../schema/documentExtensions';
import { editorWith } from './testEditor';
import { serializeRichTextHtml } from './writeHtml';

const stored = (html: string) => serializeRichTextHtml(editorWith(html));
const IMAGE = 'style="width: 100%; height: auto; max-width: 100%;"';

test.each([
  ['an empty document', '<p></p>'],
  ['marks', '<p><strong>a</strong> <em>b</em> <s>c</s> <code>d</code><br>e</p>'],
  ['headings', '<h1>1</h1><h2>2</h2><h3>3</h3><h4>4</h4><h5>5</h5><h6 style="text-align: center">6</h6>'],
  ['alignment', '<p style="text-align: left">a</p><p style="text-align: right">b</p>'],
  ['lists', '<ul><li><p>a</p><ol start="3"><li><p>b</p></li></ol></li></ul><ol><li><p>c</p></li></ol>'],
  ['a quotation', '<blockquote><p>a</p><p>b</p></blockquote>'],
  ['code with its line feeds', '<pre><code>if (a)\n  b\n</code></pre><p>c</p>'],
  ['separators', '<hr><hr data-separator="dotted"><hr data-separator="thick"><p></p>'],
  ['a page break', '<p>a</p><div data-page-break="true" class="editor-page-break"></div><p>b</p>'],
  [
    "scene breaks, also with the author's own text",
    '<p data-scene-break="true" data-scene-break-style="strike" class="editor-scene-break editor-scene-break--strike editor-separator-strike">──────────</p>' +
      '<p data-scene-break="true" data-scene-break-style="tilde" class="editor-scene-break editor-scene-break--tilde">Later</p>',
  ],
  [
    'a drop cap beside an alignment',
    '<p style="text-align: center" data-drop-cap="true" class="editor-dropcap">Once</p>',
  ],
  ['a link', '<p><a target="_blank" rel="noopener noreferrer" href="https://lorewick.example">a</a></p>'],
  [
    'colours over each other',
    '<p><span data-editor-text-color="sage" class="editor-text-color editor-text-color--sage"><span data-editor-highlight="rose" class="editor-highlight editor-highlight--rose">a</span></span></p>',
  ],
  [
    'a comment on words and on code',
    '<p><span commentid="c1" data-comment-id="c1" class="editor-comment">a</span><code><span commentid="c1" data-comment-id="c1" class="editor-comment">b</span></code></p>',
  ],
  [
    'mentions',
    '<p><span entitytype="character" entityid="e1" label="Anna" data-entity-mention="true" data-entity-type="character" data-entity-id="e1" data-label="Anna" role="button" tabindex="0" class="entity-mention entity-mention--character">Anna</span> ' +
      '<span entitytype="document" entityid="d1" label="One" documenttype="chapter" data-entity-mention="true" data-entity-type="document" data-entity-id="d1" data-label="One" role="button" tabindex="0" data-document-type="chapter" class="entity-mention entity-mention--document entity-mention--document-chapter">One</span></p>',
  ],
  [
    'images',
    `<figure data-author-image="" data-media-id="m1" data-file-path="/a b/é.png" data-align="left" data-wrap="text" data-width-percent="40" data-comment-id="c1" class="author-image-block author-image-block--left author-image-block--wrap" style="width: 40%"><img src="/a b/é.png" alt="Oslo &amp; &quot;Bergen&quot;" ${IMAGE}><figcaption>The coast</figcaption></figure>` +
      `<figure data-author-image="" data-file-path="" data-align="full" data-wrap="none" data-width-percent="60" class="author-image-block author-image-block--full"><img src="" alt="" ${IMAGE}><figcaption></figcaption></figure>`,
  ],
  ["the author's blanks", '<p>One.  Two.</p><p>&nbsp;  indented</p><p>a &lt; b &amp; c</p>'],
])('%s: what is stored stays as it is', (_, html) => expect(stored(html)).toBe(html));

test.each([
  ['nothing', '', '<p></p>'],
  ['text without a block', 'a', '<p>a</p>'],
  [
    'the line feeds of an import',
    '<p>\n  one\ntwo<br>\nthree\n</p>\n<p>four</p>\n',
    '<p>one two<br>three</p><p>four</p>',
  ],
  [
    'words on both sides of a lone line feed',
    '<p><em>a</em>\n<em>b</em></p>',
    '<p><em>a</em> <em>b</em></p>',
  ],
  ['justified text', '<p style="text-align: justify">a</p>', '<p>a</p>'],
  ['an unknown separator', '<hr data-separator="wavy"><p>a</p>', '<hr><p>a</p>'],
  [
    'a colour that does not exist',
    '<p><span data-editor-text-color="gold" class="x">a</span></p>',
    '<p><span>a</span></p>',
  ],
  ['the script address of a link', '<p><a href="javascript:alert(1)">a</a></p>', '<p>a</p>'],
  [
    'foreign attributes',
    '<ol type="a"><li><p id="x">a</p></li></ol><pre><code class="language-js">b</code></pre>',
    '<ol><li><p>a</p></li></ol><pre><code>b</code></pre>',
  ],
  [
    'underlined text and other markup',
    '<p><u>a</u><mark>b</mark></p><table><tr><td>c</td></tr></table>',
    '<p>ab</p><p>c</p>',
  ],
  [
    'a hand-typed scene break',
    '<p> * * * </p>',
    '<p data-scene-break="true" data-scene-break-style="asterisk" class="editor-scene-break editor-scene-break--asterisk"> * * * </p>',
  ],
  [
    'a scene break known by its class',
    '<p class="editor-scene-break--dots">x</p>',
    '<p data-scene-break="true" data-scene-break-style="dots" class="editor-scene-break editor-scene-break--dots">x</p>',
  ],
  [
    'a scene break without a style',
    '<p data-scene-break="true">Years later</p>',
    '<p data-scene-break="true" data-scene-break-style="strike" class="editor-scene-break editor-scene-break--strike editor-separator-strike">Years later</p>',
  ],
  [
    'an image known by its classes and its source',
    '<figure data-author-image="true" class="author-image-block--right author-image-block--wrap" style="width: 40%"><img src="lorewick-media://asset/%2Fa%2F50%25.png"></figure>',
    `<figure data-author-image="" data-file-path="/a/50%.png" data-align="right" data-wrap="text" data-width-percent="40" class="author-image-block author-image-block--right author-image-block--wrap" style="width: 40%"><img src="/a/50%.png" alt="" ${IMAGE}><figcaption></figcaption></figure>`,
  ],
  [
    'an image with impossible layout',
    '<figure data-author-image data-align="center" data-wrap="text" data-width-percent="7" data-file-path="lorewick-media://asset/50%.png"></figure>',
    `<figure data-author-image="" data-file-path="50%.png" data-align="center" data-wrap="none" data-width-percent="20" class="author-image-block author-image-block--center" style="width: 20%"><img src="50%.png" alt="" ${IMAGE}><figcaption></figcaption></figure>`,
  ],
])('%s is read into the stored form', (_, html, normalised) => expect(stored(html)).toBe(normalised));

test('a document keeps only the markup of its own type', () => {
  const comment = '<span data-comment-id="c">a</span>';
  const mention = '<span data-entity-mention="true" data-entity-id="e">b</span>';
  const note = editorWith(
    `<p data-drop-cap="true">${comment}${mention}</p>`,
    createDocumentExtensions('note', { placeholder: '' }),
  );
  expect(serializeRichTextHtml(note)).toMatch(
    /^<p>a<span [^>]*class="entity-mention entity-mention--character">b<\/span><\/p>$/,
  );
});

test.each([
  ['minimal', '<p>a<strong>b</strong></p><p>c</p><p>d</p>'],
  ['standard', '<h1 style="text-align: center">a<strong>b</strong></h1><ul><li><p>c</p></li></ul><p>d</p>'],
] as const)('the preset %s stores no more than its fields may hold', (preset, html) => {
  const stored =
    '<h1 style="text-align: center">a<b>b</b></h1><ul><li><p>c</p></li></ul><hr><figure data-author-image></figure><p data-scene-break="true">d</p>';
  expect(serializeRichTextHtml(editorWith(stored, createRichTextExtensions({ preset })))).toBe(html);
});
