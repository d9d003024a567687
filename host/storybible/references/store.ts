import { randomUUID } from 'node:crypto';
import { buildReferenceMentionCandidates } from '../../../shared/library/referenceMentions';
import type {
  ReferenceBookRecord,
  ReferenceEntryRecord,
  ReferenceListInput,
  ReferenceListPage,
  ReferenceMentionCandidate,
  ReferenceMentionTarget,
  ReferenceSaveInput,
  ReferenceScope,
  ResolvedReferenceMention,
} from '../../../shared/records';
import { readReferenceMention } from '../../../shared/text/mentions';
import type { Database } from '../../database/engine';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { readBookStory } from '../projectStory';
import { findReference, listBooks, listReferences, readEntry, scopeCondition } from './list';
import { mentionResolver, newMentions } from './mentions';
import { readReferenceInput, writeReference } from './save';

type ReferenceGraphEntry = Pick<ReferenceEntryRecord, 'id' | 'title' | 'content' | 'contentFormat'>;

const LONGEST_MENTION_QUERY = 256;
const MOST_CANDIDATES = 60;

/** The author's collection of words, phrases and excerpts, for all books of the workspace. */
export class ReferenceLibraryStore {
  readonly #ws: WorkspaceDatabase;

  constructor(ws: WorkspaceDatabase) {
    this.#ws = ws;
  }

  list(input: ReferenceListInput): ReferenceListPage {
    return listReferences(this.#open(input.workspacePath), input);
  }

  get(input: ReferenceScope & { id: string }): ReferenceEntryRecord | null {
    return findReference(this.#open(input.workspacePath), input, input.id);
  }

  books(workspacePath: string): ReferenceBookRecord[] {
    return listBooks(this.#open(workspacePath));
  }

  async save(input: ReferenceSaveInput): Promise<ReferenceEntryRecord> {
    this.#open(input.workspacePath);
    const entry = readReferenceInput(input);
    const id = input.id ?? randomUUID();
    return this.#mutate((db) => {
      const books = listBooks(db);
      if (!entry.bookIds.every((book) => books.some((known) => known.id === book))) {
        throw new Error('Invalid Reference book.');
      }
      const previous = input.id === undefined ? null : this.#require(db, id);
      const resolve = mentionResolver(this.#ws);
      for (const target of newMentions(entry, previous)) {
        const isOffered = entry.bookIds.includes(target.manuscriptId);
        if (!isOffered || !resolve(target)) throw new Error('Invalid Reference mention target.');
      }
      writeReference(db, id, entry);
      return this.#require(db, id);
    });
  }

  async delete(input: { workspacePath: string; id: string }): Promise<void> {
    this.#open(input.workspacePath);
    return this.#mutate((db) => {
      this.#require(db, input.id);
      db.run('DELETE FROM reference_entries WHERE id = :id', { ':id': input.id });
    });
  }

  /** The records that the mention menu offers: those of the chosen books that match `query`. */
  mentions(input: { workspacePath: string; bookIds: string[]; query: string }): ReferenceMentionCandidate[] {
    const db = this.#open(input.workspacePath);
    const { bookIds, query } = input;
    const areTexts = Array.isArray(bookIds) && bookIds.every((id) => typeof id === 'string');
    if (!areTexts || typeof query !== 'string' || query.length > LONGEST_MENTION_QUERY) {
      throw new Error('Invalid Reference mention query.');
    }
    const books = listBooks(db);
    if (!bookIds.every((id) => books.some((book) => book.id === id)))
      throw new Error('Invalid Reference book.');
    return books
      .filter(({ id }) => bookIds.includes(id))
      .flatMap((book) =>
        buildReferenceMentionCandidates(book, readBookStory(this.#ws, book.projectId, book.id), query),
      )
      .slice(0, MOST_CANDIDATES);
  }

  /** Returns the mentioned record with its current name, or null if it was deleted or has left the book. */
  resolveMention(input: {
    workspacePath: string;
    target: ReferenceMentionTarget;
  }): ResolvedReferenceMention | null {
    this.#open(input.workspacePath);
    const { projectId, manuscriptId, entityType, entityId } = input.target;
    const target = readReferenceMention({
      'data-reference-mention': 'true',
      'data-project-id': projectId,
      'data-manuscript-id': manuscriptId,
      'data-entity-type': entityType,
      'data-entity-id': entityId,
    });
    return target && mentionResolver(this.#ws)(target);
  }

  /** The entries of a book, as the graph needs them. */
  graphEntries(input: ReferenceScope & { kind: 'book' }): ReferenceGraphEntry[] {
    const db = this.#open(input.workspacePath);
    const { sql, params } = scopeCondition(db, input);
    return db.rows(`SELECT * FROM reference_entries WHERE ${sql}`, params).map((row) => {
      const { id, title, content, contentFormat } = readEntry(db, row);
      return { id, title, content, contentFormat };
    });
  }

  #open(workspacePath: unknown): Database {
    if (workspacePath !== this.#ws.workspacePath) throw new Error('Reference workspace changed.');
    return this.#ws.database;
  }

  #require(db: Database, id: string): ReferenceEntryRecord {
    const entry = findReference(db, { workspacePath: this.#ws.workspacePath, kind: 'workspace' }, id);
    if (!entry) throw new Error('Reference not found.');
    return entry;
  }

  /** Runs a change in the write queue and saves it. After a failure, the queue rolls back to the last save. */
  async #mutate<T>(change: (db: Database) => T): Promise<T> {
    return this.#ws.coordinateWorkspaceMutation(async () => {
      const { database } = this.#ws;
      const result = database.savepoint(() => change(database));
      await this.#ws.persist();
      return result;
    });
  }
}

export const referenceOperations = {
  coordinated: {},
  direct: { getReferenceLibrary: (ws: WorkspaceDatabase) => new ReferenceLibraryStore(ws) },
};
