// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { collectFindRanges } from './ranges';

/** The texts of the matches, as they are in the page. */
function find(query: string, html: string): string[] {
  // jsdom doesn't know that these elements are inline.
  document.body.innerHTML = `<style>b, i, span { display: inline }</style>${html}`;
  // Null in the cases without a search bar; nothing is excluded then.
  const bar = document.querySelector('[role=search]');
  // The matches are static ranges, which can't return their text, so each is rebuilt as a live
  // `Range`. This also proves the offsets: a wrong container or offset would give another text.
  return collectFindRanges(document.body, bar, query).map((found) => {
    const range = new Range();
    range.setStart(found.startContainer, found.startOffset);
    range.setEnd(found.endContainer, found.endOffset);
    return range.toString();
  });
}

// Each row holds a name, the query, the page and the expected texts, whose order counts too. In
// the first, the text nodes begin at 0, 6, 9 and 10 of "The lamp burned"; the match covers 4 to
// 10, so it starts at offset 4 of the first node and ends at offset 1 of the third.
test.each<[string, string, string, string[]]>([
  ['across marks', 'lamp b', '<p>The la<b>mp <i>b</i></b>urned</p>', ['lamp b']],
  ['not across paragraphs', 'lamp burned', '<p>The lamp</p><p>burned</p>', []],
  ['not across a line break', 'lamp burned', '<p>The lamp<br>burned</p>', []],
  ['any white space', 'the  lamp', '<p>The \n\t lamp, the lamp</p>', ['The \n\t lamp', 'the lamp']],
  ['signs as they are', '(a.c)?', '<p>abc (a.c)?</p>', ['(a.c)?']],
  ['whatever its case, a final sigma too', 'ΟΔΟΣ', '<p>οδος οδοσ</p>', ['οδος', 'οδοσ']],
  ['several in their order', 'a', '<p>a<span>A</span></p>a', ['a', 'A', 'a']],
  ['nothing for white space', '  ', '<p>a  b</p>', []],
  ['not what is hidden', 'a', '<p hidden>a</p><p style="display:none">a</p><i aria-hidden="true">a</i>', []],
  ['not the fields and the bar itself', 'a', '<textarea>a</textarea><div role="search">a</div>', []],
  ['of closed details the summary', 'a', '<details><summary>a</summary>a</details>', ['a']],
  ['of open details all', 'a', '<details open><summary>a</summary>a</details>', ['a', 'a']],
])('finds %s', (_, query, html, found) => expect(find(query, html)).toEqual(found));
