// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { editorWith } from '../document/testEditor';

const send = (target: Node, type: string, ctrlKey = false): void => {
  const dataTransfer = { files: [], clearData() {}, setData() {}, getData: () => '' };
  const event = new MouseEvent(type, { bubbles: true, cancelable: true, ctrlKey });
  target.dispatchEvent(Object.assign(event, { dataTransfer }));
};

test.each([
  ['an image', 5, false, 'paragraph: One'],
  ['a passage', 2, false, 'paragraph:  authorImage:'],
  ['a copy of a passage', 2, true, 'paragraph: One authorImage:'],
])('%s that is dragged to another editor takes nothing else along', async (_, position, isCopy, left) => {
  const [chapter, note] = [editorWith('<p>One</p><figure data-author-image></figure>'), editorWith('')];
  const { view } = chapter;
  document.body.append(view.dom.parentElement ?? view.dom);
  chapter.commands.setTextSelection({ from: 1, to: 4 });
  view.posAtCoords = () => ({ pos: position, inside: -1, affinity: 1 });
  note.view.posAtCoords = () => ({ pos: 1, inside: -1, affinity: 1 });
  send(view.nodeDOM(position === 5 ? 5 : 0) ?? view.dom, 'dragstart');
  send(note.view.dom, 'drop', isCopy);
  await new Promise((resolve) => setTimeout(resolve, 30));
  const blocks = chapter.state.doc.children.map(({ type, textContent }) => `${type.name}: ${textContent}`);
  expect(blocks.join(' ').trim()).toBe(left);
});

test('what another program drops into a note deletes nothing in the chapter where a passage was moved before', async () => {
  const [chapter, note] = [editorWith('<p>One</p>'), editorWith('')];
  const { view } = chapter;
  document.body.append(view.dom.parentElement ?? view.dom);
  view.posAtCoords = () => null;
  note.view.posAtCoords = () => null;
  send(view.dom, 'dragstart');
  send(view.dom, 'drop');
  await Promise.resolve();
  chapter.commands.setTextSelection({ from: 1, to: 4 });
  send(note.view.dom, 'drop');
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(chapter.getText()).toBe('One');
});

test('a passage that is dragged into a plain field, such as the search, stays in the text', () => {
  const event = new InputEvent('beforeinput', { inputType: 'deleteByDrag', cancelable: true });
  editorWith('<p>One</p>').view.dom.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
});
