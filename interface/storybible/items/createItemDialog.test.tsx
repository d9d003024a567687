// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { useStore } from '../../session/observable';
import { button, click, drawPage, enter, field } from '../../standIn/testPage';
import { CreateItemDialog } from './CreateItemDialog';
import { ItemsScreen } from './itemsScreen';

test('closing the dialog asks nothing, because it keeps what was typed', async () => {
  const screen = new ItemsScreen();
  const Dialog = () => {
    const state = useStore(screen.store, (now) => now);
    return state.created.isOpen && <CreateItemDialog {...{ screen, state, projectId: 'p', books: [] }} />;
  };
  screen.describe({ isOpen: true });
  await drawPage(<Dialog />);
  await enter(field('Name'), 'Brass lamp');
  await click(button('Close'));
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  expect(screen.store.getState().created.name).toBe('Brass lamp');
});
