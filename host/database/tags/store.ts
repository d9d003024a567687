import { normalizeTagName } from '../../../shared/library/tagNames';
import type { TagColorKey } from '../../../shared/records/enumerations';
import type {
  LegacyUpgradeReview,
  TagAssignmentEdit,
  TagAssignmentRecord,
  TagAssignmentState,
  TagDetail,
  TagEntityType,
  TagListEntry,
  TagOwner,
  TagRecord,
} from '../../../shared/records/tags';
import type { Database } from '../engine';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { assignedTagIds, isOwner, requireOwner, writeAssignments } from './assignments';
import { resolveTaggedEntities } from './detail';
import { hasTagSchema, validateTagIntegrity } from './integrity';
import { reviewLegacyTags } from './legacy/upgrade';
import { insertTag, listTags, mapAssignment, mapTag, readTag, requireUnique } from './rows';
import { TAG_ENTITY_TABLES, tagColor, tagEntityType, tagId } from './rules';

/** Each request has the path of its workspace. It is refused if another workspace has been opened meanwhile. */
interface Request {
  workspacePath: string;
}

type Workspace = Pick<
  WorkspaceDatabase,
  'database' | 'workspacePath' | 'persist' | 'coordinateWorkspaceMutation'
>;

/** The tags of a workspace and their assignments. Error messages are codes, which the interface translates. */
export class TagStore {
  readonly #ws: Workspace;

  constructor(workspace: Workspace) {
    this.#ws = workspace;
  }

  listTags(input: Request): TagListEntry[] {
    return listTags(this.#ready(input));
  }

  getTag(input: Request & { id: string }): TagRecord | null {
    return readTag(this.#ready(input), tagId(input.id));
  }

  requireTag(input: Request & { id: string }): TagRecord {
    const tag = this.getTag(input);
    if (!tag) throw new Error('TAGS_TAG_MISSING');
    return tag;
  }

  getDetail(input: Request & { id: string }): TagDetail | null {
    const tag = this.getTag(input);
    if (!tag) return null;
    const db = this.#ws.database;
    const assignments = db
      .rows('SELECT * FROM tag_assignments WHERE tag_id = :tag ORDER BY entity_type, entity_id', {
        ':tag': tag.id,
      })
      .map(mapAssignment);
    return {
      tag: { ...tag, usageCount: assignments.length },
      ...resolveTaggedEntities(db, tag.id, assignments),
    };
  }

  listTagsForEntity(input: Request & { entityType: TagEntityType; entityId: string }): TagRecord[] {
    const db = this.#ready(input);
    const type = tagEntityType(input.entityType);
    const id = tagId(input.entityId);
    if (!db.number(`SELECT COUNT(*) FROM ${TAG_ENTITY_TABLES[type]} WHERE id = :id`, { ':id': id })) {
      throw new Error('TAGS_TARGET_MISSING');
    }
    return db
      .rows(
        `SELECT tags.* FROM tags JOIN tag_assignments a ON a.tag_id = tags.id
         WHERE a.entity_type = :type AND a.entity_id = :id ORDER BY normalized_name, tags.id`,
        { ':type': type, ':id': id },
      )
      .map(mapTag);
  }

  /** The tags of a project's entities of one kind, by entity id; entities without tags are absent. */
  tagsByProject(
    entityType: Exclude<TagEntityType, 'reference'>,
    projectId: string,
  ): Map<string, TagRecord[]> {
    const db = this.#ready(this.#ws);
    const rows = db.rows(
      `SELECT tags.*, a.entity_id FROM tag_assignments a
       JOIN tags ON tags.id = a.tag_id
       JOIN ${TAG_ENTITY_TABLES[tagEntityType(entityType)]} entity ON entity.id = a.entity_id
       WHERE a.entity_type = :type AND entity.project_id = :projectId ORDER BY normalized_name, tags.id`,
      { ':type': entityType, ':projectId': tagId(projectId) },
    );
    const tags = new Map<string, TagRecord[]>();
    for (const row of rows) {
      const id = String(row.entity_id);
      const own = tags.get(id);
      if (own) own.push(mapTag(row));
      else tags.set(id, [mapTag(row)]);
    }
    return tags;
  }

  graphData(): { tags: TagRecord[]; assignments: TagAssignmentRecord[] } {
    const db = this.#ready(this.#ws);
    return {
      tags: db.rows('SELECT * FROM tags').map(mapTag),
      assignments: db.rows('SELECT * FROM tag_assignments').map(mapAssignment),
    };
  }

  assignmentState(owner: TagOwner): TagAssignmentState {
    if (!isOwner(owner)) throw new Error('TAGS_ASSIGNMENT_INVALID');
    const db = this.#ready(this.#ws);
    requireOwner(db, owner);
    const { entityType, entityId } = owner;
    return {
      workspacePath: this.#ws.workspacePath,
      tags: listTags(db),
      legacyIssues:
        entityId === null
          ? []
          : reviewLegacyTags(db, this.#ws.workspacePath)
              .issues.filter((issue) => issue.entityType === entityType && issue.entityId === entityId)
              .map((issue) => issue.value),
      assignedIds: entityId === null ? [] : assignedTagIds(db, entityType, entityId),
    };
  }

  async createTag(input: Request & { name: string; colorKey: TagColorKey }): Promise<TagRecord> {
    return this.#mutate(input, (db) => {
      const { name, normalizedName } = normalizeTagName(input.name);
      const colorKey = tagColor(input.colorKey);
      requireUnique(db, normalizedName);
      const id = insertTag(db, { name, normalizedName, colorKey }, new Date().toISOString());
      return this.requireTag({ ...input, id });
    });
  }

  async renameTag(input: Request & { id: string; name: string }): Promise<TagRecord> {
    return this.#mutate(input, (db) => {
      const tag = this.requireTag(input);
      const { name, normalizedName } = normalizeTagName(input.name);
      requireUnique(db, normalizedName, tag.id);
      db.run(
        'UPDATE tags SET name = :name, normalized_name = :normalizedName, updated_at = :now WHERE id = :id',
        { ':id': tag.id, ':name': name, ':normalizedName': normalizedName, ':now': new Date().toISOString() },
      );
      return this.requireTag(input);
    });
  }

  async recolorTag(input: Request & { id: string; colorKey: TagColorKey }): Promise<TagRecord> {
    return this.#mutate(input, (db) => {
      const tag = this.requireTag(input);
      db.run('UPDATE tags SET color_key = :colorKey, updated_at = :now WHERE id = :id', {
        ':id': tag.id,
        ':colorKey': tagColor(input.colorKey),
        ':now': new Date().toISOString(),
      });
      return this.requireTag(input);
    });
  }

  async deleteTag(input: Request & { id: string }): Promise<void> {
    return this.#mutate(input, (db) => {
      db.run('DELETE FROM tags WHERE id = :id', { ':id': this.requireTag(input).id });
    });
  }

  /** Changes the tags of a record without saving the record itself. */
  async saveAssignments(edit: TagAssignmentEdit): Promise<void> {
    const entityId = edit?.owner?.entityId;
    if (!entityId) throw new Error('TAGS_TARGET_MISSING');
    const { entityType, projectId } = edit.owner;
    return this.#mutate(edit, () => this.applyAssignmentEdit(edit, entityType, entityId, projectId));
  }

  /**
   * Changes the tags of a record as a part of saving it. Call this after writing its row and before persisting.
   * `previousId` is null if the record is new.
   */
  applyAssignmentEdit(
    edit: TagAssignmentEdit,
    entityType: TagEntityType,
    entityId: string,
    projectId: string,
    previousId: string | null = entityId,
  ): void {
    this.#requireOwnWorkspace(edit);
    const { owner } = edit;
    if (
      !isOwner(owner) ||
      owner.entityType !== entityType ||
      owner.projectId !== projectId ||
      owner.entityId !== previousId
    ) {
      throw new Error('TAGS_ASSIGNMENT_INVALID');
    }
    const db = this.#ready(edit);
    requireOwner(db, { entityType, projectId, entityId });
    writeAssignments(db, edit, entityType, entityId);
  }

  /** The free-text tags of older versions that could not be converted, for the author to correct. */
  legacyUpgradeReview(input: Request): LegacyUpgradeReview {
    return reviewLegacyTags(this.#ready(input), input.workspacePath);
  }

  #requireOwnWorkspace(input: Request | null | undefined): void {
    if (input?.workspacePath !== this.#ws.workspacePath) throw new Error('TAGS_WORKSPACE_CHANGED');
  }

  /** Returns the database. Throws if it has no tables for tags, or invalid tags. */
  #ready(input: Request): Database {
    this.#requireOwnWorkspace(input);
    const db = this.#ws.database;
    if (!hasTagSchema(db)) throw new Error('TAGS_NOT_INITIALIZED');
    validateTagIntegrity(db);
    return db;
  }

  async #mutate<T>(input: Request, change: (db: Database) => T): Promise<T> {
    this.#requireOwnWorkspace(input);
    return this.#ws.coordinateWorkspaceMutation(async () => {
      const db = this.#ready(input);
      const result = db.savepoint(() => change(db));
      await this.#ws.persist();
      return result;
    });
  }
}

export const tagOperations = {
  coordinated: {},
  direct: { getTags: (ws: Workspace) => new TagStore(ws) },
};
