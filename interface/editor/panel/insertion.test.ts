// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { commentIdsInDocument } from '../comments/anchors';
import { readText } from '../document/rewrite';
import { editorWith } from '../document/testEditor';
import { serializeRichTextHtml } from '../document/writeHtml';
import { applyInsertion } from './usePendingTexts';

const CHAPTER = '<p>The tide went out.</p><p>Nobody came.</p>';
const TIDE = { from: 5, to: 9 };

test.each([
  ['at the end', {}, '<p>The tide went out.</p><p>Nobody came.</p><p>a &lt; b</p><p>c<br>d</p>'],
  [
    'in place of a passage',
    { selection: TIDE },
    '<p>The </p><p>a &lt; b</p><p>c<br>d</p><p> went out.</p><p>Nobody came.</p>',
  ],
  [
    'in place of everything',
    { selection: { from: 0, to: Number.MAX_SAFE_INTEGER } },
    '<p>a &lt; b</p><p>c<br>d</p>',
  ],
  [
    'beyond the end',
    { selection: { from: 20, to: 900 } },
    '<p>The tide went out.</p><p>a &lt; b</p><p>c<br>d</p>',
  ],
])('paragraphs are inserted %s', (_, place, after) => {
  const editor = editorWith(CHAPTER);
  expect(applyInsertion(editor, { documentId: 'a', text: 'a < b\n\nc\nd', ...place })).toBe(true);
  expect(serializeRichTextHtml(editor)).toBe(after);
  editor.commands.undo();
  expect(serializeRichTextHtml(editor)).toBe(CHAPTER);
});

test('a new chapter begins with the inserted text', () => {
  const editor = editorWith('<p></p>');
  applyInsertion(editor, { documentId: 'a', text: 'One.' });
  expect(serializeRichTextHtml(editor)).toBe('<p>One.</p>');
});

test('an inserted text leaves a selected image or break', () => {
  const editor = editorWith('<hr><p>The tide went out.</p>');
  editor.commands.setNodeSelection(0);
  applyInsertion(editor, { documentId: 'a', text: 'One.' });
  expect(serializeRichTextHtml(editor)).toBe('<hr><p>The tide went out.</p><p>One.</p>');
});

test.each([
  ['the same words', 'tide', 'se<a>', '<p>The se&lt;a&gt; went out.</p><p>Nobody came.</p>'],
  ['words edited meanwhile', 'wave', 'sea', null],
  ['no words to put there', 'tide', ' \n ', null],
  ['only a scene break to put there', 'tide', '***', null],
])('a rewrite finds %s', (_, expectedText, text, after) => {
  const editor = editorWith(CHAPTER);
  const rewrite = { documentId: 'a', kind: 'rewrite', selection: TIDE, expectedText, text } as const;
  expect(applyInsertion(editor, rewrite)).toBe(after !== null);
  expect(serializeRichTextHtml(editor)).toBe(after ?? CHAPTER);
});

test.each([
  ['a rewrite', { from: 1, to: 12 }, { kind: 'rewrite' }, ['New.', 'authorImage', 'Three.']],
  ['a new version of a post', { from: 0, to: Number.MAX_SAFE_INTEGER }, {}, ['New.', 'authorImage']],
] as const)('%s leaves the images of the text that it replaces', (_, selection, kind, after) => {
  const editor = editorWith('<p>One.</p><figure data-author-image></figure><p>Two.</p><p>Three.</p>');
  const expectedText = readText(editor.state.doc, selection);
  const insertion = { documentId: 'a', text: 'New.', selection, expectedText, ...kind };
  expect(applyInsertion(editor, insertion)).toBe(true);
  expect(editor.state.doc.children.map(({ type, textContent }) => textContent || type.name)).toEqual(after);
});

test.each([
  ['paragraphs', '<p>One.</p><p>* * *</p><p>Two.</p>', '<p>New.</p><p>* * *</p><p>Newer.</p>'],
  ['lines of a verse', '<p>One.<br>* * *<br>Two.</p>', '<p>New.<br>* * *<br>Newer.</p>'],
  ['empty line between scenes', '<p>One.</p><p></p><p>Two.</p>', '<p>New.</p><p></p><p>Newer.</p>'],
])('a rewrite by lines keeps the %s', (_, before, after) => {
  const editor = editorWith(before);
  const selection = { from: 1, to: editor.state.doc.content.size - 1 };
  const expectedText = readText(editor.state.doc, selection);
  const text = expectedText.replace('One', 'New').replace('Two', 'Newer');
  applyInsertion(editor, { documentId: 'a', kind: 'rewrite', text, selection, expectedText });
  expect(serializeRichTextHtml(editor)).toBe(serializeRichTextHtml(editorWith(after)));
});

const BREAK = '<p>* * *</p>';

test.each([
  ['the blank behind a sentence', '<p>[One. ]Two.</p>', 'New.', '<p>New. Two.</p>'],
  ['the next paragraph', '<p>[One.</p><p>]Two.</p>', 'New.', '<p>New.</p><p>Two.</p>'],
  ['cut sentences', '<p>A [b.</p><p>C] d.</p>', 'x.\n\nY.\n\nZ', '<p>A x.</p><p>Y.</p><p>Z d.</p>'],
  ['a scene break', `<p>[A.</p>${BREAK}<p>B.]</p>`, 'X.\n\n***\n\nY.', `<p>X.</p>${BREAK}<p>Y.</p>`],
  ['a scene break left out', `<p>[A.</p>${BREAK}<p>B.]</p>`, 'X.\n\nY.', `<p>X.</p>${BREAK}<p>Y.</p>`],
  [
    'a scene break between other paragraphs',
    `<p>[A.</p><p>B.</p>${BREAK}<p>C.]</p>`,
    'X.\n* * *\nY.\nZ.',
    `<p>X.</p>${BREAK}<p>Y.</p><p>Z.</p>`,
  ],
  [
    'half a scene break behind it',
    `<p>[A.</p><p>B.</p><p>* ]* *</p><p>C.</p>`,
    'X.',
    `<p>X.</p>${BREAK}<p>C.</p>`,
  ],
  [
    'half a scene break before it',
    `<p>A.</p><p>* [* *</p><p>B.]</p>`,
    'X.\n\nY.',
    `<p>A.</p>${BREAK}<p>X.</p><p>Y.</p>`,
  ],
  ['a heading', '<h2>[One</h2><p>Two.]</p>', 'New\n\nNewer.', '<h2>New</h2><p>Newer.</p>'],
  ['a heading left out', '<h2>[One</h2><p>Two.]</p>', 'Newer.', '<p>Newer.</p>'],
  ['a list', '<ul><li>[One</li><li>Two]</li></ul>', 'New\nNewer', '<ul><li>New</li><li>Newer</li></ul>'],
  ['a verse', '<p>[One.</p><p>A<br>b</p><p>Two.]</p>', 'X.\nY\nz\nZ.', '<p>X.</p><p>Y<br>z</p><p>Z.</p>'],
  ['a verse left out', '<p>[One.</p><p>A<br>b</p><p>Two.]</p>', 'X.\nY.', '<p>X.</p><p>Y.</p>'],
  ['an unchanged line', '<p>[A <em>b</em>.</p><p>C.]</p>', 'A b.\nX.', '<p>A <em>b</em>.</p><p>X.</p>'],
  ['a first word in italics', '<p>[<em>One,</em> two.]</p>', 'New, newer.', '<p>New, newer.</p>'],
])('a rewrite changes only the words: %s', (_, before, text, after) => {
  const marked = editorWith(before).state.doc;
  const positionOf = (sign: string) => {
    let found = 0;
    marked.descendants((node, position) => {
      if (node.text?.includes(sign)) found = position + node.text.indexOf(sign);
    });
    return found;
  };
  const selection = { from: positionOf('['), to: positionOf(']') - 1 };
  const editor = editorWith(before.replace(/[[\]]/g, ''));
  const expectedText = readText(editor.state.doc, selection);
  applyInsertion(editor, { documentId: 'a', kind: 'rewrite', text, selection, expectedText });
  expect(serializeRichTextHtml(editor)).toBe(serializeRichTextHtml(editorWith(after)));
});

test('the author goes on at the end of a paragraph that was rewritten in two', () => {
  const editor = editorWith(CHAPTER);
  const selection = { from: 1, to: 20 };
  editor.commands.setTextSelection(selection);
  const expectedText = readText(editor.state.doc, selection);
  applyInsertion(editor, { documentId: 'a', kind: 'rewrite', text: 'One.\n\nTwo.', selection, expectedText });
  editor.commands.insertContent(' Three.');
  expect(serializeRichTextHtml(editor)).toBe('<p>One.</p><p>Two. Three.</p><p>Nobody came.</p>');
});

const on = (id: string, words: string) => `<span data-comment-id="${id}">${words}</span>`;

test.each([
  ['a rewrite in a sentence', 'rewrite', 'Nobody came, and the tide went out.'],
  ['a rewrite by paragraphs', 'rewrite', 'The tide went.\n\nNobody came.'],
  ['a new version of a post', undefined, 'The tide went.\n\nNobody came.'],
] as const)('%s keeps the comments on the words that it replaces', (_, kind, text) => {
  const editor = editorWith(`<p>The ${on('c1', 'tide')} went out.</p><p>${on('c2', 'Nobody')} came.</p>`);
  const selection = { from: 1, to: 33 };
  const expectedText = readText(editor.state.doc, selection);
  applyInsertion(editor, { documentId: 'a', kind, text, selection, expectedText });
  expect(editor.state.doc.textContent).toBe(text.replace('\n\n', ''));
  expect([...commentIdsInDocument(editor.state.doc)]).toEqual(['c1', 'c2']);
});

test('a comment stays in its paragraph when the one above it is rewritten in fewer words', () => {
  const editor = editorWith(
    `<p>The tide went out at dawn.</p><p>${on('c1', 'Nobody')} came.</p><p>Rain.</p>`,
  );
  const selection = { from: 1, to: editor.state.doc.content.size - 1 };
  const expectedText = readText(editor.state.doc, selection);
  const text = 'Ebb.\n\nNobody at all came.\n\nRain.';
  applyInsertion(editor, { documentId: 'a', kind: 'rewrite', text, selection, expectedText });
  expect(editor.view.dom.querySelector('[data-comment-id]')?.textContent).toMatch(/^Nobody/);
});

test('a comment on a paragraph does not reach into the scene break behind it', () => {
  const editor = editorWith(`<p>${on('c1', 'The first one.')}</p><p>* * *</p><p>Two.</p>`);
  const selection = { from: 1, to: editor.state.doc.content.size - 1 };
  const expectedText = readText(editor.state.doc, selection);
  const text = 'One.\n* * *\nThe second.';
  applyInsertion(editor, { documentId: 'a', kind: 'rewrite', text, selection, expectedText });
  const after = editorWith(`<p>${on('c1', 'One.')}</p><p>* * *</p><p>The second.</p>`);
  expect(serializeRichTextHtml(editor)).toBe(serializeRichTextHtml(after));
});

test('what is inserted late leaves whoever writes elsewhere where he is', async () => {
  const editor = editorWith(CHAPTER);
  document.body.append(editor.view.dom);
  const question = document.body.appendChild(document.createElement('textarea'));
  question.focus();
  applyInsertion(editor, { documentId: 'a', text: 'One.' });
  await new Promise((resolve) => requestAnimationFrame(resolve));
  expect(document.activeElement).toBe(question);
});
