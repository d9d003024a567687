// @vitest-environment jsdom
import type { Editor } from '@tiptap/core';
import { expect, test } from 'vitest';
import { loadHtml } from '../../editor/document/readHtml';
import { editorWith } from '../../editor/document/testEditor';
import { getEditorDocumentText } from '../../editor/document/wordCount';
import { serializeRichTextHtml } from '../../editor/document/writeHtml';
import { checkGrammar, type GrammarIssue } from './grammar';
import { followIssues, isMendable } from './openText';

Element.prototype.scrollIntoView = () => {}; // jsdom has none

function check(editor: Editor) {
  const text = getEditorDocumentText(editor.state.doc);
  const issues = checkGrammar(text);
  return { text, places: followIssues(editor, issues), issue: issues[0] as GrammarIssue };
}

test.each([
  ['<p>At the <b>the</b> bell</p>', '<p>At the bell</p>'],
  [
    '<p>One</p><hr><ul><li><p>Two</p></li><li><p>She <em>could</em> of.</p></li></ul>',
    '<p>One</p><hr><ul><li><p>Two</p></li><li><p>She <em>could</em> have.</p></li></ul>',
  ],
  ['<h2>One</h2><p>Could of been.</p>', '<h2>One</h2><p>Could have been.</p>'],
  ['<p>One<br>two  three</p>', '<p>One<br>two three</p>'],
  ['<p>One</p><p></p><p>two , three</p>', '<p>One</p><p></p><p>two, three</p>'],
  ['<p>Go in order to see.</p>', '<p>Go to see.</p>'],
])('the suggestion for %s changes no more than it says, as one step', (html, after) => {
  const editor = editorWith(html);
  const before = serializeRichTextHtml(editor);
  editor.commands.insertContentAt(1, 'x');
  const typed = serializeRichTextHtml(editor);
  const { places, issue } = check(editor);
  expect(places.mend(issue)).toBe(true);
  expect(serializeRichTextHtml(editor)).toBe(after.replace(/^(<\w+>)/, '$1x'));
  editor.commands.undo();
  expect(serializeRichTextHtml(editor)).toBe(typed);
  editor.commands.undo();
  expect(serializeRichTextHtml(editor)).toBe(before);
});

test.each<[string, (editor: Editor) => void, string]>([
  [
    'something before it',
    (editor) => editor.commands.insertContentAt(0, '<p>the the</p>'),
    'the the\n\nAt the bell',
  ],
  ['the word after it', (editor) => editor.commands.insertContentAt(11, 'me'), 'At the theme bell'],
  ['the passage', (editor) => editor.commands.insertContentAt(8, 'old '), 'At the old the bell'],
  ['the whole text', (editor) => loadHtml(editor, '<p>At the the bell</p>'), 'At the the bell'],
])('after a change of %s a suggestion finds its passage or leaves the text alone', (_, change, after) => {
  const editor = editorWith('<p>At the the bell</p>');
  const { places, issue } = check(editor);
  change(editor);
  places.mend(issue);
  expect(getEditorDocumentText(editor.state.doc)).toBe(after);
});

test('no suggestion joins two paragraphs', () => {
  const { issue, text } = check(editorWith('<h2>Chapter One</h2><p>One day</p>'));
  expect([issue.messageKey, isMendable(issue, text)]).toEqual(['repeatedWord', false]);
});
