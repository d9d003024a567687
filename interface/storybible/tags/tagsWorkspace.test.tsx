// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { normalizeTagName } from '../../../shared/library/tagNames';
import type { TaggedEntity, TagListEntry } from '../../../shared/records';
import { button, click, drawPage, enter, field } from '../../standIn/testPage';
import { TagsWorkspace } from './TagsWorkspace';

let tags: TagListEntry[];
let entities: TaggedEntity[];
const found = <Value,>(value: Value) => ({ ok: true, value });
const api = {
  list: vi.fn(async () => found(tags)),
  create: vi.fn(async ({ name }: { name: string }) => {
    const made = tag(name);
    if (tags.some(({ normalizedName }) => normalizedName === made.normalizedName))
      return { ok: false, error: 'duplicate' };
    tags = [...tags, made];
    return found(made);
  }),
  delete: vi.fn(async ({ id }: { id: string }) => {
    tags = tags.filter((kept) => kept.id !== id);
    return found(undefined);
  }),
  detail: async ({ id }: { id: string }) => {
    const shown = tags.find((kept) => kept.id === id);
    const books = [{ id: 'ebb', title: 'Ebb' }];
    return found(shown ? { tag: { ...shown, usageCount: entities.length }, entities, books } : null);
  },
  legacy: { review: async () => found({ status: 'complete', issues: [] }) },
};
const onTagDeleted = vi.fn();
const onNavigate = vi.fn(async () => {});

beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  tags = [];
  entities = [];
  Object.assign(window, { lorewick: { tags: api } });
});

const tag = (name: string): TagListEntry => ({
  id: name,
  ...normalizeTagName(name),
  colorKey: 'neutral',
  createdAt: '',
  updatedAt: '',
  usageCount: 0,
  typeCounts: {},
});
const open = (tagId: string | null = null) =>
  drawPage(
    <TagsWorkspace
      {...{ workspacePath: '/w', tagId, onTagDeleted, onNavigate }}
      onOpenTag={() => {}}
      onBack={() => {}}
    />,
  );
const has = (text: string) => document.body.textContent?.includes(text) ?? false;
/** Creates a tag in the open dialog, and returns the dialog's error message. */
async function create(name: string): Promise<string | null | undefined> {
  await enter(field('Tag name'), name);
  await click(button('Create tag'));
  return document.querySelector('[role="dialog"] [role="alert"]')?.textContent;
}
async function remove(name: string): Promise<void> {
  await click(button(`Actions for ${name}`));
  const choices = document.querySelectorAll<HTMLButtonElement>('[role="menuitem"]');
  for (const choice of choices) if (choice.textContent === 'Delete') await click(choice);
  await click(button('Delete tag'));
}

test('a name is checked before it is sent, and one that is taken is shown as it is stored', async () => {
  tags = [tag('Sea')];
  await open();
  await click(button('New tag'));
  const limits = 'Enter a tag name of up to 80 characters, without control characters.';
  expect(await create('  ')).toBe(limits);
  expect(await create('x'.repeat(81))).toBe(limits);
  expect(api.create).not.toHaveBeenCalled();
  expect(await create(' SEA ')).toBe('A tag named “Sea” already exists in this workspace.');
  expect(document.activeElement).toBe(field('Tag name'));
  await create('Ferry');
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  expect(button('Ferry')).toBeDefined();
});

test('a hundred tags stand on a page, and a page that was emptied leads to the one before', async () => {
  tags = Array.from({ length: 201 }, (_, at) => tag(`tag ${String(at).padStart(3, '0')}`));
  await open();
  await click(button('Next page'));
  await click(button('Next page'));
  expect(has('Page 3 of 3')).toBe(true);
  await remove('tag 200');
  expect(has('Page 2 of 2')).toBe(true);
  await enter(field('Search tags...'), 'tag 0');
  await enter(field('Search tags...'), '');
  expect(has('Page 1 of 2')).toBe(true);
});

test('with the tag that is shown its page goes too', async () => {
  tags = [tag('Sea'), tag('Ferry')];
  await open('Sea');
  await remove('Ferry');
  expect(onTagDeleted).not.toHaveBeenCalled();
  await remove('Sea');
  expect(onTagDeleted).toHaveBeenCalledTimes(1);
});

const entity = (group: string, name: string, more: Partial<TaggedEntity> = {}): TaggedEntity => ({
  entityType: 'character',
  entityId: `${group} ${name}`,
  group,
  name,
  projectId: 'p',
  books: [],
  available: true,
  ...more,
});
const rows = () => document.querySelectorAll('h2 + ul > li').length;

test('a hundred records are shown at a time, whatever their kind', async () => {
  tags = [tag('Sea')];
  entities = [
    ...Array.from({ length: 120 }, (_, at) => entity('characters', `${at}`)),
    ...Array.from({ length: 20 }, (_, at) => entity('locations', `${at}`)),
  ];
  await open('Sea');
  expect([rows(), document.querySelectorAll('h2').length]).toEqual([100, 1]);
  await click(button('Show more'));
  expect(rows()).toBe(140);
  await click(button('Locations 20'));
  expect([rows(), has('20 tagged items · 140 total uses')]).toEqual([20, true]);
});

test('a record that is gone cannot be opened, and one that will not open is told of', async () => {
  tags = [tag('Sea')];
  entities = [entity('characters', 'Ysa'), entity('characters', '', { entityId: 'gone', available: false })];
  await open('Sea');
  const [gone, ysa] = document.querySelectorAll<HTMLButtonElement>('h2 + ul button');
  expect([gone?.disabled, gone?.textContent?.startsWith('This item is unavailable.')]).toEqual([true, true]);
  onNavigate.mockRejectedValueOnce(new Error('Unavailable'));
  if (ysa) await click(ysa);
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('This item is unavailable.');
});
