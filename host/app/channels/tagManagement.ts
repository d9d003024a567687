import type { Lorewick } from '../../../shared/bridge';
import { isPlainRecord } from '../../../shared/bridge/wire';
import { normalizeTagName } from '../../../shared/library/tagNames';
import type { TagApiError, TagApiResult } from '../../../shared/records';
import { tagColor, tagId } from '../../database/tags/rules';
import type { TagStore } from '../../database/tags/store';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';

const ERRORS: ReadonlyMap<string, TagApiError> = new Map([
  ['TAGS_DUPLICATE_NAME', 'duplicate'],
  ['TAGS_INVALID_NAME', 'name'],
  ['TAGS_INVALID_COLOR', 'color'],
  ['TAGS_TAG_MISSING', 'missing'],
  ['TAGS_WORKSPACE_CHANGED', 'workspace'],
]);

/** Converts an error to a code for which the interface has a text. */
const safeError = (failure: unknown): TagApiError =>
  (failure instanceof Error && ERRORS.get(failure.message)) || 'failed';

const CHECKS: Readonly<Record<string, (value: unknown) => unknown>> = {
  id: tagId,
  name: normalizeTagName,
  colorKey: tagColor,
};

function requireKeys(input: unknown, keys: string[]): void {
  const isExact =
    isPlainRecord(input) &&
    Object.keys(input).length === keys.length &&
    keys.every((key) => Object.hasOwn(input, key));
  if (!isExact) throw new Error('TAGS_INVALID_INPUT');
}

/** The operations on tags. They never throw, but return a value or one of six error codes. */
export function createTagManagementApi(currentDatabase: () => LorewickDatabase): Lorewick['tags'] {
  const isOpen = (database: LorewickDatabase) => {
    try {
      return currentDatabase() === database;
    } catch {
      return false; // no workspace is open while the author switches to another
    }
  };

  /** Creates an operation on tags. Its input has the properties in `keys`, and the workspace that the page shows. */
  const operation =
    <Input extends { workspacePath: string }, Value>(
      keys: string[],
      run: (tags: TagStore, input: Input) => Value | Promise<Value>,
    ) =>
    async (input: Input): Promise<TagApiResult<Value>> => {
      try {
        requireKeys(input, ['workspacePath', ...keys]);
        const database = currentDatabase();
        if (input.workspacePath !== database.workspacePath) throw new Error('TAGS_WORKSPACE_CHANGED');
        for (const key of keys) CHECKS[key]?.(input[key as keyof Input]);
        const value = await run(database.getTags(), input);
        if (!isOpen(database)) throw new Error('TAGS_WORKSPACE_CHANGED');
        return { ok: true, value };
      } catch (failure) {
        return { ok: false, error: safeError(failure) };
      }
    };

  return {
    assignment: {
      async state(owner) {
        try {
          requireKeys(owner, ['projectId', 'entityType', 'entityId']);
          return { ok: true, value: currentDatabase().getTags().assignmentState(owner) };
        } catch {
          return { ok: false, error: 'failed' };
        }
      },
      save: operation(['owner', 'expectedIds', 'tagIds'], (tags, edit) => tags.saveAssignments(edit)),
    },
    legacy: { review: operation([], (tags, input) => tags.legacyUpgradeReview(input)) },
    detail: operation(['id'], (tags, input) => tags.getDetail(input)),
    list: operation([], (tags, input) => tags.listTags(input)),
    create: operation(['name', 'colorKey'], (tags, input) => tags.createTag(input)),
    rename: operation(['id', 'name'], (tags, input) => tags.renameTag(input)),
    recolor: operation(['id', 'colorKey'], (tags, input) => tags.recolorTag(input)),
    delete: operation(['id'], (tags, input) => tags.deleteTag(input)),
  };
}
