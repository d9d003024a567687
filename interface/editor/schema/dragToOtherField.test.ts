// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { editorWith } from '../document/testEditor';

const send = (target: Node, type: string): void => {
  const dataTransfer = { files: [], clearData() {}, setData() {}, getData: () => '' };
  const event = new MouseEvent(type, { bubbles: true, cancelable: true });
  target.dispatchEvent(Object.assign(event, { dataTransfer }));
};

test('a drop into a note deletes nothing in the chapter where the last drag began', async () => {
  const [chapter, note] = [editorWith('<p>One</p>'), editorWith('')];
  const { view } = chapter;
  document.body.append(view.dom.parentElement ?? view.dom);
  view.posAtCoords = () => null;
  note.view.posAtCoords = () => null;
  chapter.commands.setTextSelection({ from: 1, to: 4 });
  send(view.dom, 'dragstart');
  send(note.view.dom, 'drop');
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(chapter.getText()).toBe('One');
});

test('a passage that is dragged into a plain field, such as the search, stays in the text', () => {
  const event = new InputEvent('beforeinput', { inputType: 'deleteByDrag', cancelable: true });
  editorWith('<p>One</p>').view.dom.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
});
