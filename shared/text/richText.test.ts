import { describe, expect, test } from 'vitest';
import { canonicalEntityRichHtml, entityRichMentions, entityRichPlainText } from './richText';

const mention = (label: string, extra = '') =>
  `<span${extra} data-entity-mention="true" data-entity-type="character" data-entity-id="c" ` +
  `data-label="${label}" data-project-id="p">Ann</span>`;

describe('A formatted field', () => {
  test.each([
    ['<b>b</b><i>i</i><del>d</del><strike>s</strike>', '<strong>b</strong><em>i</em><s>d</s><s>s</s>'],
    ['<div><p class="x" onclick="x()">a</p></div><u>b</u><hr><!--c-->', '<p>a</p>b'],
    ['a<script>x()</script><img src=x onerror=x()><form><p>f</p></form><svg><text>y</text></svg>b', 'ab'],
    ['&lt;b&gt; &amp; "q"&nbsp;', '&lt;b&gt; &amp; "q"\u00a0'],
    ['<a href="javascript:x()">x</a><a>y</a>', 'xy'],
    [
      '<a href="a.org?x=1&y" style="color:red">x</a>',
      '<a href="https://a.org/?x=1&amp;y" target="_blank" rel="noopener noreferrer">x</a>',
    ],
    [
      '<p style="text-align: center; COLOR: Red; font-size: 9px">a</p>',
      '<p style="text-align: center; color: Red;">a</p>',
    ],
    [
      '<p style="text-align: justify">a</p><ul><li style="text-align:left">b</li></ul>',
      '<p>a</p><ul><li>b</li></ul>',
    ],
    [
      '<em style="color: url(x)">a</em><em style="color: #abcde">b</em>',
      '<em>a</em><em style="color: #abcde;">b</em>',
    ],
    ['<code style="color:inherit;color:rgb(0 0 0 / 50%)">a</code>', '<code>a</code>'],
    ['<span style="background-color:red">a</span>', '<span>a</span>'],
    [
      '<mark data-color="#ff0" style="background-color:red">a</mark><mark data-color=" #ff0">b</mark>',
      '<mark style="background-color: red;" data-color="#ff0">a</mark><mark>b</mark>',
    ],
    [
      '<span data-editor-text-color="sage" data-editor-highlight="rose">a</span>',
      '<span data-editor-text-color="sage" class="editor-text-color editor-text-color--sage">a</span>',
    ],
    [
      '<span data-editor-text-color="purple" data-editor-highlight="rose">a</span>',
      '<span data-editor-highlight="rose" class="editor-highlight editor-highlight--rose">a</span>',
    ],
    [
      '<ol start="007"></ol><ol start="1.5"></ol><ul start="2"></ul>',
      '<ol start="7"></ol><ol></ol><ul></ul>',
    ],
    [mention('Ann &quot;A&quot;', ' class="x" style="color:red"'), mention('Ann &quot;A&quot;')],
    [mention('a\tb', ' style="color:red"'), '<span style="color: red;">Ann</span>'],
    [mention('x'.repeat(4097)), '<span>Ann</span>'],
    // Removing the wrapper leaves invalid nesting, which the next parser would change.
    ['<h2><div><h3>x</h3></div></h2>', '<h2></h2><h3>x</h3>'],
    ['<ul><li>a<section><li>b</li></section></li></ul>', '<ul><li>a</li><li>b</li></ul>'],
    ['<pre>\n\nx</pre>', '<pre>\n\nx</pre>'],
    ['a&#13;b', 'a\nb'],
  ])('%s', (html, canonical) => {
    expect(canonicalEntityRichHtml(html)).toBe(canonical);
    expect(canonicalEntityRichHtml(canonical)).toBe(canonical);
  });

  test.each([
    ['<p>a</p><p>b</p>', 'a\nb'],
    ['<p>a<br>b</p>', 'a\nb'],
    ['<ul><li>a</li><li>b</li></ul>', 'a\nb'],
    ['<p>a</p><p></p><p></p><p>b</p>', 'a\n\nb'],
    ['<p>&nbsp;</p><img src="x">', ''],
    [`<p>Ask &amp; ${mention('Anna')}</p>`, 'Ask & Ann'],
  ])('%s reads as text', (html, text) => {
    expect(entityRichPlainText(html)).toBe(text);
  });

  test('knows its mentions, which an older version takes for spans', () => {
    const html = `<p>${mention('A')}${mention('B')}</p>`;
    expect(entityRichMentions(html).map(({ label }) => label)).toEqual(['A', 'B']);
    expect(canonicalEntityRichHtml(html, 1)).toBe('<p><span>Ann</span><span>Ann</span></p>');
  });
});
