import type { ItemRecord, ItemSaveInput, ItemScope } from '../../shared/records';
import { hasBookManuscript } from '../database/documents/read';
import { validateEntityImage } from '../database/media/assets';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { getItems } from './lists';
import { removeRecord } from './removeRecord';
import { givenFields, writeRow } from './rows';
import { applyTagEdit, isUpdate, persistEntityMutation } from './saveFrame';

type ItemLookup = ItemScope & { itemId: string };

/** Throws unless the scope is an existing project with one of its books, or with null for the whole project. */
function validateItemScope(ws: WorkspaceDatabase, { projectId, manuscriptId }: ItemScope): void {
  if (typeof projectId !== 'string' || (manuscriptId !== null && typeof manuscriptId !== 'string')) {
    throw new Error('Invalid Item scope.');
  }
  if (!ws.database.number('SELECT count(*) FROM projects WHERE id = :id', { ':id': projectId })) {
    throw new Error('Project not found.');
  }
  if (manuscriptId !== null && !hasBookManuscript(ws, projectId, manuscriptId)) {
    throw new Error('Book not found in this project.');
  }
}

/** Lists a book's items without those of the whole project, or only the latter if `manuscriptId` is null. */
export function listItems(ws: WorkspaceDatabase, scope: ItemScope): ItemRecord[] {
  validateItemScope(ws, scope);
  return getItems(ws, scope.projectId).filter(({ manuscriptId }) => manuscriptId === scope.manuscriptId);
}

const getItem = (ws: WorkspaceDatabase, { itemId, ...scope }: ItemLookup): ItemRecord | null =>
  listItems(ws, scope).find(({ id }) => id === itemId) ?? null;

function requireItem(ws: WorkspaceDatabase, lookup: ItemLookup): ItemRecord {
  const item = getItem(ws, lookup);
  if (!item) throw new Error('Item not found in this book.');
  return item;
}

const TEXTS = ['aliases', 'category', 'description', 'tags'] as const;
const DETAILS = ['appearance', 'history', 'significance', 'status', 'notes'] as const;
const EMPTY = {
  imageMediaId: null,
  ...(Object.fromEntries([...TEXTS, ...DETAILS].map((name) => [name, ''])) as Record<
    (typeof TEXTS | typeof DETAILS)[number],
    string
  >),
};

/** An existing item keeps the fields that the input omits. */
function writeItem(ws: WorkspaceDatabase, input: ItemSaveInput): ItemRecord {
  const { projectId, manuscriptId, name } = input;
  const scope = { projectId, manuscriptId };
  validateItemScope(ws, scope);
  if (typeof name !== 'string' || !name.trim()) throw new Error('Item name is required.');
  if ([...TEXTS, ...DETAILS].some((field) => !['string', 'undefined'].includes(typeof input[field]))) {
    throw new Error('Invalid Item field.');
  }
  const stored = isUpdate(input) ? requireItem(ws, { ...scope, itemId: input.id }) : EMPTY;
  const item = { ...stored, ...givenFields(input) };
  validateEntityImage(ws, item.imageMediaId, projectId);
  const id = writeRow(ws.database, 'items', input, {
    manuscriptId,
    name: name.trim(),
    ...pick(item, TEXTS),
    customFields: JSON.stringify(pick(item, DETAILS)),
    imageMediaId: item.imageMediaId,
  });
  applyTagEdit(ws, input, 'item', id);
  return requireItem(ws, { ...scope, itemId: id });
}

const pick = <Name extends string>(item: Record<Name, string>, names: readonly Name[]) =>
  Object.fromEntries(names.map((name) => [name, item[name]]));

const saveItem = (ws: WorkspaceDatabase, input: ItemSaveInput) =>
  persistEntityMutation(ws, () => writeItem(ws, input));

const deleteItem = (ws: WorkspaceDatabase, lookup: ItemLookup) =>
  persistEntityMutation(ws, () => {
    const { id } = requireItem(ws, lookup);
    removeRecord(ws, 'item', id);
  });

export const itemOperations = {
  coordinated: { saveItem, deleteItem },
  direct: { getItemsByProject: getItems, listItems, getItem },
};
