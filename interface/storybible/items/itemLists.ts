import type {
  CharacterConnectionTarget,
  ItemRecord,
  LinkEntityType,
  LinkRecord,
} from '../../../shared/records';
import { isCharacterConnectionTargetInScope } from '../../../shared/storybible/connectionScopes';
import { foldText } from '../../../shared/text/fold';
import { byName } from '../fields';
import { memoize } from '../locations/tree';

/** The texts of an item. "tags" is an older field that no form shows: saving an item keeps it unchanged. */
const ITEM_FIELDS = [
  'name',
  'aliases',
  'category',
  'status',
  'description',
  'appearance',
  'history',
  'significance',
  'notes',
  'tags',
] as const;

export type ItemField = (typeof ITEM_FIELDS)[number];
export type ItemForm = Record<ItemField, string>;

export const itemForm = (item?: ItemRecord): ItemForm =>
  Object.fromEntries(ITEM_FIELDS.map((field) => [field, item?.[field] ?? ''])) as ItemForm;

/** Stands for all books of the project where a book's id is expected. */
export const ALL_ITEM_BOOKS = '__all_books__';

/** The items of one book or of all books. Items without a book, or of a deleted one, are never listed. */
export const itemsForBookFilter = (
  items: readonly ItemRecord[],
  projectId: string,
  bookId: string,
  bookIds: readonly string[],
): ItemRecord[] => {
  const shown = new Set(bookId === ALL_ITEM_BOOKS ? bookIds : bookIds.filter((id) => id === bookId));
  return items.filter(
    (item) => item.projectId === projectId && item.manuscriptId !== null && shown.has(item.manuscriptId),
  );
};

const searchText = memoize(({ name, aliases, category, description, tags }: ItemRecord) =>
  foldText([name, aliases, category, description, tags].join('\n')),
);

/** Category and status must match exactly, unless they are "". */
export function filterItems(
  items: readonly ItemRecord[],
  query: string,
  category = '',
  status = '',
): ItemRecord[] {
  const wanted = foldText(query.trim());
  return items.filter(
    (item) =>
      (category === '' || item.category === category) &&
      (status === '' || item.status === status) &&
      searchText(item).includes(wanted),
  );
}

/** The categories or statuses in use, as the options of a filter. */
export const itemValues = (items: readonly ItemRecord[], field: 'category' | 'status'): string[] =>
  [...new Set(items.map((item) => item[field]))].filter(Boolean).sort();

/** The translation key of the text for an empty list. */
export function itemsEmptyState(bookId: string, itemCount: number): string {
  if (bookId === '') return 'items.chooseBook';
  if (itemCount > 0) return 'items.noMatches';
  return bookId === ALL_ITEM_BOOKS ? 'items.emptyAll' : 'items.empty';
}

const TYPE_ORDER: readonly LinkEntityType[] = [
  'character',
  'location',
  'timeline_event',
  'document',
  'organization',
  'secret',
  'item',
];

const keyOf = ({ type, id }: { type: LinkEntityType; id: string }) => `${type}:${id}`;

const targetIndex = memoize(
  (targets: readonly CharacterConnectionTarget[]) =>
    new Map(targets.map((target) => [keyOf(target), target])),
);

/** The record that a link joins to the item; null if it isn't one of the item's links. */
function otherEndOfItem(
  itemId: string,
  { sourceType, sourceId, targetType, targetId }: LinkRecord,
): { type: LinkEntityType; id: string } | null {
  if (sourceType === 'item' && sourceId === itemId) return { type: targetType, id: targetId };
  if (targetType === 'item' && targetId === itemId) return { type: sourceType, id: sourceId };
  return null;
}

/** The records that an item is linked to, without those of other books. */
export function itemContextTargets(
  item: ItemRecord,
  links: readonly LinkRecord[],
  targets: readonly CharacterConnectionTarget[],
): CharacterConnectionTarget[] {
  const find = targetIndex(targets);
  const found = new Set<CharacterConnectionTarget>();
  for (const link of links) {
    const end = link.projectId === item.projectId && otherEndOfItem(item.id, link);
    const target = end && find.get(keyOf(end));
    if (!target || (target.type === 'item' && target.id === item.id)) continue;
    if (isCharacterConnectionTargetInScope(item, target)) found.add(target);
  }
  const rank = ({ type }: CharacterConnectionTarget) => TYPE_ORDER.indexOf(type);
  return [...found].sort((one, next) => rank(one) - rank(next) || byName(one, next));
}
