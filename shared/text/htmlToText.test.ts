/*
 * Checks the exact plain text that small HTML samples are converted to.
 */
import { expect, test } from 'vitest';
import { htmlToText } from './htmlToText';

// Line breaks written for outer paragraphs and list items are trimmed, so no expected text starts
// or ends with one.
test.each([
  ['<h2>Ebb</h2><p>The tide<br>went&nbsp;out.</p>', 'Ebb\n\nThe tide\nwent out.'],
  ['<p><b>W</b>hen <span data-x="1">Anna</span>’s boat</p>', 'When Anna’s boat'],
  ['<ul><li>rope</li><li class="x">lamp</li></ul>', '- rope\n- lamp'],
  ['<p>&amp;lt;b&amp;gt; is &lt;b&gt;, &quot;bold&quot;</p>', '&lt;b&gt; is <b>, "bold"'],
])('%s', (html, text) => expect(htmlToText(html)).toBe(text));
