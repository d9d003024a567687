// @vitest-environment jsdom
import { describe, expect, test } from 'vitest';
import { escapeHtml, writeXhtml } from '../text/xml';
import { parsePublicationHtml } from './sanitise';

/**
 * Runs a stored text through the whole path to a book: normalising image blocks, sanitizing,
 * fixing the nesting, keeping indents, and writing the tree as XHTML. The tests compare complete
 * strings, so a change in any of these steps shows here.
 */
const asShown = (stored: string) => writeXhtml(parsePublicationHtml(stored));

// Each row holds a name, the stored HTML and the exact XHTML expected. In the address row, "%of"
// is no valid escape, so "50%off" becomes "50%25off", while "%20" stays. The first "#" starts the
// fragment and the second becomes "%23". In the row with verses, four spaces within a line become
// three non-breaking ones and a plain one, where the line may still wrap. A paragraph whose only
// br comes last counts as one line and keeps its plain spaces.
describe('a stored text as books show it', () => {
  test.each([
    [
      'keeps no editor marks, only their text',
      '<p><span data-entity-mention="true" data-id="c1">Anna</span> <span data-comment-id="7">left</span>.</p>',
      '<p>Anna left.</p>',
    ],
    [
      'keeps the colours of the editor and no other class',
      '<p class="lead"><span class="editor-text-color--sage mine" data-x="1">green</span></p>',
      '<p><span class="editor-text-color--sage">green</span></p>',
    ],
    [
      'marks a scene break, also in a text that was cleaned before',
      '<p data-scene-break="true" class="editor-scene-break editor-scene-break--dots">· · ·</p>' +
        '<p class="scene-break">* * *</p><p data-scene-break="true">~</p><p>~ ~ ~</p>',
      '<p class="scene-break">· · ·</p><p class="scene-break">* * *</p><p class="scene-break">~</p><p class="scene-break">~ ~ ~</p>',
    ],
    [
      'empties a page break',
      '<div data-page-break="true" class="editor-page-break"><span>Page break</span></div>',
      '<div class="publication-page-break"></div>',
    ],
    [
      'leaves a line empty that has only spaces',
      '<p>a</p><p> </p><p><em> </em></p><p><br></p><p>b</p>',
      '<p>a</p><p></p><p></p><p><br /></p><p>b</p>',
    ],
    [
      'keeps the last alignment that books know',
      '<p style="color: red; text-align: center; TEXT-ALIGN: Right">a</p><p style="text-align: justify">b</p>' +
        '<span style="text-align: left">c</span>',
      '<p style="text-align: right;">a</p><p>b</p><span>c</span>',
    ],
    [
      'keeps the plain sizes of an image',
      '<img src="a.png" style="WIDTH: 50%; border: 1px solid"><img src="b.png" style="width: calc(100% - 1px)">',
      '<img src="a.png" style="width: 50%;" /><img src="b.png" />',
    ],
    [
      'completes a bare address and unlinks one that leads nowhere safe',
      '<p><a href="example.com/a" target="_blank">a</a> <a href="javascript:alert(1)" title="b">b</a></p>',
      '<p><a href="https://example.com/a">a</a> <a title="b">b</a></p>',
    ],
    [
      'writes an address as the rules for addresses ask',
      '<a href="https://e.org/[a]/50%off?f={x}|a%20b#c#d">a</a><a href="mailto:Ann <a@b.c>">b</a>',
      '<a href="https://e.org/%5Ba%5D/50%25off?f=%7Bx%7D%7Ca%20b#c%23d">a</a><a href="mailto:Ann%20%3Ca@b.c%3E">b</a>',
    ],
    [
      'keeps a number only where it counts',
      '<ol start="3"><li value="5">a</li></ol><ol start="3a"><li>b</li></ol><ul><li value="2">c</li></ul>',
      '<ol start="3"><li value="5">a</li></ol><ol><li>b</li></ol><ul><li>c</li></ul>',
    ],
    [
      'writes what XML readers understand',
      '<p>a&nbsp;&amp;&nbsp;"b"<br lang="el">\u0001c\fd<strike>e</strike></p><hr title="x">',
      '<p>a\u00a0&amp;\u00a0&quot;b&quot;<br lang="el" />c d<s>e</s></p><hr title="x" />',
    ],
    [
      'keeps the indents and wide gaps of verses, and no other blanks',
      '<p>  The sea<br>   is  wide<br><em>  and    deep</em></p><p>  a<br></p><p>  b    c</p>',
      '<p>\u00a0\u00a0The sea<br />\u00a0\u00a0\u00a0is  wide<br /><em>\u00a0\u00a0and\u00a0\u00a0\u00a0 deep</em></p>' +
        '<p>  a<br /></p><p>  b    c</p>',
    ],
    [
      'keeps the indents of a verse that is all in italics',
      '<p><em>  The sea<br>is wide</em></p><p><em>  a<br></em></p>',
      '<p><em>\u00a0\u00a0The sea<br />is wide</em></p><p><em>  a<br /></em></p>',
    ],
    [
      'keeps the cells of a table apart',
      '<table><tr><th>a</th><td><b>b</b> c</td><td> </td><td><p>d</p></td></tr></table>',
      '<p>a</p><p><b>b</b> c</p><p>d</p>',
    ],
    [
      'puts a stray list into the item before it',
      '<ul><li>a</li><ul><li>b</li></ul></ul><li>c</li>',
      '<ul><li>a<ul><li>b</li></ul></li></ul><p>c</p>',
    ],
    [
      'lets blocks stand in no line of text',
      '<span>a<p>b</p></span><h2><div>c</div></h2>',
      'a<p>b</p><h2>c</h2>',
    ],
    ['parts a heading that holds blocks', '<h3><div><h1>a</h1><p>b</p></div></h3>', '<h1>a</h1><h3>b</h3>'],
    [
      'lets a figure end with its caption, and a list hold none',
      '<figure><img src="a.png"> <figcaption>b</figcaption>c</figure><ul><li>d</li><figcaption>e</figcaption></ul>',
      '<figure><img src="a.png" /><figcaption>b</figcaption></figure>c<ul><li>d<p>e</p></li></ul>',
    ],
    [
      'drops what acts, with everything inside',
      '<form>a<input></form><script>b</script><style>c</style>d',
      'd',
    ],
  ])('%s', (_, stored, shown) => {
    expect(asShown(stored)).toBe(shown);
    // Sanitizing its own result must change nothing, because a text may have been cleaned before.
    // "%25" must not grow into "%2525", and a scene break that has lost its data attribute in the
    // first pass must still be recognised in the second.
    expect(asShown(shown)).toBe(shown);
  });

  // The sanitizer keeps no data attributes, so the position of an image survives only because the
  // image block is normalised first, which turns the attributes into classes and a style that are
  // on the allowed lists.
  test('an image keeps its place in the canonical form', () => {
    const stored =
      '<figure data-author-image="true" data-align="left" data-wrap="text" data-width-percent="40" ' +
      'data-file-path="/w/Tom &amp; Ann/a.png"><img src="/w/Tom &amp; Ann/a.png" onerror="x()"></figure>';
    // The 40 percent become the width of the figure, and the image fills the figure with 100%. The
    // "&amp;" in the path is decoded and escaped again exactly once.
    expect(asShown(stored)).toBe(
      '<figure class="author-image-block author-image-block--left author-image-block--wrap" style="width: 40%;">' +
        '<img src="/w/Tom &amp; Ann/a.png" style="width: 100%; height: auto; max-width: 100%;" /></figure>',
    );
  });

  // The same script goes into every input below. It is never expected to run: the test inspects
  // the elements and attributes that are left.
  const alert = 'window.pwned=1';
  test.each([
    `<img src=x onerror="${alert}">`,
    `<svg onload="${alert}"><script>${alert}</script><a xlink:href="javascript:${alert}">x</a></svg>`,
    `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=${alert}&gt;">`,
    `<noscript><p title="</noscript><img src=x onerror=${alert}>"></noscript>`,
    `<a href="  java&#10;script:${alert}">x</a><a href="data:text/html,<script>${alert}</script>">y</a>`,
    `<figure data-author-image="true" data-align='"><script>${alert}</script>'><img src=x onerror=${alert}></figure>`,
    `<xmp><img src=x onerror=${alert}></xmp><iframe srcdoc="<script>${alert}</script>"></iframe><base href=//x>`,
    `<p title='"><img src=x onerror=${alert}>' style="background:url(javascript:${alert})">x</p><meta http-equiv=refresh>`,
    `<template><img src=x onerror=${alert}></template><object data="javascript:${alert}"></object><link rel=stylesheet>`,
  ])('foreign HTML can do nothing: %s', (foreign) => {
    // Parses the result again as HTML, the way a browser would, because text that was harmless in
    // the first parse can turn into elements in a second one, for example when a title contains a
    // closing tag.
    const { body } = new DOMParser().parseFromString(asShown(foreign), 'text/html');
    const elements = [...body.querySelectorAll('*')];
    const names = elements.flatMap((element) => element.getAttributeNames());
    // Event handlers, "srcdoc" and "xlink:href" are absent here, so one that survives fails the
    // test by its name. "start" and "value" are not needed, since no input has a list.
    const allowed = ['class', 'href', 'src', 'alt', 'title', 'style', 'lang'];
    expect(names.filter((name) => !allowed.includes(name))).toEqual([]);
    // Unknown elements such as svg and math are replaced by their content, while script and iframe
    // vanish with theirs. Only these plain elements may therefore remain.
    expect(
      elements.map(({ localName }) => localName).filter((name) => !/^(a|b|figure|img|p|s|span)$/.test(name)),
    ).toEqual([]);
    // A link may stay as an element but must lose its address, even if spaces or an encoded line
    // break split the word "javascript". Elements without an address give null, which the filter
    // removes.
    expect(elements.map((element) => element.getAttribute('href')).filter(Boolean)).toEqual([]);
  });
});

// XML allows neither the null character, the vertical tab nor half a surrogate pair. The first
// disappears, and the other two leave a single space between them. The emoji is a complete pair
// and must survive, although a stray half stands right before it.
test('a title with characters that no book file may hold', () =>
  expect(escapeHtml('Tom\u0000 & "Ann\'s"\v\ud800😀')).toBe('Tom &amp; &quot;Ann&#39;s&quot; 😀'));
