// @vitest-environment jsdom
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { createStore, useStore } from './observable';

test('keeps a letter that is typed as soon as its field is there', async () => {
  const store = createStore({ name: 'Untitled' });
  const Field = () => {
    const name = useStore(store, (state) => state.name);
    return <input value={name} onChange={(event) => store.setState({ name: event.target.value })} />;
  };
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  onTestFinished(() => root.unmount());
  const appeared = new Promise((resolve) => new MutationObserver(resolve).observe(page, { childList: true }));
  root.render(<Field />);
  await appeared;

  const input = page.querySelector('input') as HTMLInputElement;
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, 'B');
  input.dispatchEvent(new Event('input', { bubbles: true }));
  expect(input.value).toBe('B');
});
