// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { ItemRecord } from '../../../shared/records';
import { ALL_ITEM_BOOKS } from './itemLists';
import { ItemsScreen, type ItemsSurroundings } from './itemsScreen';

const item = (id: string, manuscriptId: string) =>
  ({ id, name: id, manuscriptId, projectId: 'p', description: '', imageMediaId: null }) as ItemRecord;

const host = {
  list: vi.fn(async ({ manuscriptId }: { manuscriptId: string }) => [
    item(`of ${manuscriptId}`, manuscriptId),
  ]),
  listProject: vi.fn(async () => [item('of one', 'one'), item('of two', 'two')]),
  save: vi.fn(async (input: Partial<ItemRecord>) => ({ id: 'new', ...input }) as ItemRecord),
  delete: vi.fn(async () => {}),
};
const onBookChange = vi.fn();
const confirm = vi.fn(() => true);
const idle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('confirm', confirm);
  Object.assign(window, { lorewick: { items: host } });
});

const around = (change: Partial<ItemsSurroundings> = {}): ItemsSurroundings => ({
  ...{ projectId: 'p', initialBookId: 'one', bookIds: ['one', 'two'], onBookChange, t: (key) => key },
  ...change,
});
async function openScreen(change?: Partial<ItemsSurroundings>) {
  const screen = new ItemsScreen();
  screen.follow(around(change));
  await idle();
  const shown = () => screen.store.getState();
  return {
    screen,
    shown,
    ids: () =>
      shown()
        .items.map(({ id }) => id)
        .join(),
  };
}

test('shows the book that the author is in, and tells the page only of a book', async () => {
  const { screen, shown, ids } = await openScreen({ initialBookId: null });
  expect([shown().scope, ids()]).toEqual(['one', 'of one']);
  screen.follow(around({ initialBookId: null }));
  expect(onBookChange.mock.calls).toEqual([['one']]);
  screen.follow(around());
  screen.chooseScope(ALL_ITEM_BOOKS);
  await idle();
  expect(ids()).toBe('of one,of two');
  screen.chooseScope('two');
  expect(onBookChange.mock.calls).toEqual([['one'], ['two']]);
  // A refreshed list of books is no reason to begin anew.
  screen.follow(around({ initialBookId: 'two' }));
  await idle();
  screen.select('of two');
  screen.edit('description', 'Brass');
  screen.follow(around({ initialBookId: 'two', bookIds: ['two', 'one', 'three'] }));
  expect(shown()).toMatchObject({ selectedId: 'of two', form: { description: 'Brass' } });
});

test('drops what is answered for a book that was left', async () => {
  const { screen, shown, ids } = await openScreen();
  screen.select('of one');
  screen.edit('name', 'Lamp');
  host.save.mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(resolve, 20, item('late', 'one'))),
  );
  const saved = screen.save();
  expect(screen.canLeave()).toBe(false);
  screen.follow(around({ initialBookId: 'two' }));
  await saved;
  expect(ids()).toBe('of two');
  expect(shown().isBusy).toBe(false);
});

test('leaves no unsaved change behind without asking', async () => {
  const { screen, shown } = await openScreen();
  screen.select('of one');
  expect(screen.canLeave()).toBe(true);
  expect(confirm).not.toHaveBeenCalled();

  screen.edit('name', 'Lamp');
  confirm.mockReturnValue(false);
  screen.backToList();
  screen.chooseScope('two');
  screen.openCreate();
  expect(shown()).toMatchObject({ scope: 'one', selectedId: 'of one', created: { isOpen: false } });
  const closing = new Event('beforeunload', { cancelable: true });
  screen.holdWindow(closing);
  expect(closing.defaultPrevented).toBe(true);

  host.save.mockRejectedValueOnce(new Error('The disk is full.'));
  await screen.save();
  expect(shown()).toMatchObject({ error: 'items.saveFailed', isDirty: true, form: { name: 'Lamp' } });
  await screen.save();
  expect(shown()).toMatchObject({ error: '', isDirty: false });
});

test('makes one item, in the book that was chosen for it, and opens it', async () => {
  const { screen, shown, ids } = await openScreen();
  screen.chooseScope(ALL_ITEM_BOOKS);
  await idle();
  screen.openCreate();
  expect(shown().created.bookId).toBe('one');
  screen.describe({ name: 'Rope', bookId: 'two' });
  await Promise.all([screen.create(), screen.create()]);
  expect(host.save).toHaveBeenCalledOnce();
  expect(host.save.mock.lastCall?.[0]).toMatchObject({ name: 'Rope', manuscriptId: 'two' });
  expect(ids()).toBe('of one,of two,new');
  expect(shown()).toMatchObject({ selectedId: 'new', created: { isOpen: false, name: '' } });
});
