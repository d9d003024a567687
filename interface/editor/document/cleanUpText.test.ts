// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { cleanUpText } from './cleanUpText';
import { editorWith } from './testEditor';
import { serializeRichTextHtml } from './writeHtml';

const cleaned = (text: string) => {
  const editor = editorWith('<p></p>');
  editor.commands.insertContent({ type: 'text', text });
  cleanUpText(editor);
  return editor.getText();
};

test.each([
  ['Hello ,world', 'Hello, world'],
  ['Wait...what', 'Wait... what'],
  ['3.14 at 10:30 for 1,000', '3.14 at 10:30 for 1,000'],
  ['Γεια σου ,κόσμε.Ναι;Όχι', 'Γεια σου, κόσμε. Ναι; Όχι'],
  ['in 1999 ,she left . Then , at last', 'in 1999, she left. Then, at last'],
  ['  one   two\t three ', 'one two three'],
  ['*  *', '* *'],
])('%j is cleaned to %j', (text, clean) => expect(cleaned(text)).toBe(clean));

test.each([
  'at 7 p.m. in the U.S. with J.R.R. Tolkien, Ph.D., and κ. Παπάς, 300 π.Χ.',
  'on www.example.com, ann@example.com,bob@example.com or https://a.example/b,c?d',
  'Κάνε ό,τι θες. Ό,τι κι αν γίνει',
  'Vraiment ? Oui ! Alors : «\u00a0non\u00a0»',
  'EU:n kanssa',
  '\u3000「え？\u3000誰？」',
  '\u3000\u3000他走了。',
  '“...and then,” he said',
  'a .38 and . . . nothing ... else',
])('%j is clean', (text) => expect(cleaned(text)).toBe(text));

test('a long address is read once, not anew from each comma in it', () => {
  const address = `a@b${',a'.repeat(200_000)}`;
  const began = performance.now();
  expect(cleaned(address) === address).toBe(true);
  expect(performance.now() - began).toBeLessThan(20_000); // a hundred times the usual time
});

test('cleaning a chapter keeps its form, and one undo brings the text back', () => {
  const comment = '<span commentid="c" data-comment-id="c" class="editor-comment">';
  const before =
    `<h1>One  ,two</h1><p></p><ul><li><p> <em>a  b</em> ${comment}c  .</span></p></li></ul>` +
    '<p><code>x  y</code> <a target="_blank" rel="noopener noreferrer" href="https://a.example/b,c">a.example/b,c</a></p>' +
    '<pre><code>a  b</code></pre><p></p>';
  const after =
    `<h1>One, two</h1><ul><li><p><em>a b</em> ${comment}c.</span></p></li></ul>` +
    '<p><code>x  y</code> <a target="_blank" rel="noopener noreferrer" href="https://a.example/b,c">a.example/b,c</a></p>' +
    '<pre><code>a  b</code></pre>';
  const editor = editorWith(before);
  expect(cleanUpText(editor)).toBe(true);
  expect(serializeRichTextHtml(editor)).toBe(after);
  expect(cleanUpText(editor)).toBe(false);
  editor.commands.undo();
  expect(serializeRichTextHtml(editor)).toBe(before);
});

test('the empty paragraph that is being written in stays', () => {
  const editor = editorWith('<p>One  two</p><p></p><p></p><p>three</p>');
  editor.commands.setTextSelection(13);
  cleanUpText(editor);
  editor.commands.insertContent('here');
  expect(serializeRichTextHtml(editor)).toBe('<p>One two</p><p>here</p><p>three</p>');
});

test('an empty document is clean', () => expect(cleanUpText(editorWith('<p></p>'))).toBe(false));
