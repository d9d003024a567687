import type { DocumentCommentRecord, DocumentRecord } from '../../../shared/records';
import { extractCommentIdsFromHtml } from '../../../shared/text/comments';
import type { SaveSession, StoredContent } from '../saving/saveSession';

interface CommentHistoryChange {
  commentId: string;
  action: 'delete' | 'restore';
}

/** What becomes of the known comments when a text with some anchors takes the place of one with others. */
const createdCommentHistoryChanges = (
  trackedIds: Iterable<string>,
  before: ReadonlySet<string>,
  after: ReadonlySet<string>,
): CommentHistoryChange[] =>
  [...trackedIds]
    .filter((id) => before.has(id) !== after.has(id))
    .map((commentId) => ({ commentId, action: after.has(commentId) ? 'restore' : 'delete' }));

interface CommentListeners {
  /** The store has other comments than before. */
  onChanged(): void;
  onFailed(): void;
}

/**
 * What the comments of the texts say, remembered beyond their deletion: the store deletes a comment with the first save
 * that lacks its place, and the author may bring the place back by undo or by pasting what was cut.
 */
export class CommentRecords {
  listeners: CommentListeners | null = null;
  private readonly known = new Map<string, DocumentCommentRecord>();
  /** Deleted by the author: these do not come back. */
  private readonly deleted = new Set<string>();
  /** By document: the places that the store has a comment for. */
  private readonly stored = new Map<string, ReadonlySet<string>>();

  constructor(private readonly saving: SaveSession) {
    saving.onStored((stored) => void this.follow(stored));
  }

  open({ id, content }: DocumentRecord): void {
    this.stored.set(id, new Set(extractCommentIdsFromHtml(content ?? '')));
  }

  /** Reads what the comments of a document say now; those that are gone stay remembered. */
  async read(documentId: string): Promise<void> {
    for (const comment of (await window.lorewick.comments.list(documentId)) ?? []) this.remember(comment);
  }

  /** A comment that the store has just taken. */
  add(comment: DocumentCommentRecord): void {
    this.remember(comment);
    this.stored.set(comment.documentId, new Set(this.stored.get(comment.documentId)).add(comment.id));
  }

  private remember(comment: DocumentCommentRecord): void {
    if (!this.deleted.has(comment.id)) this.known.set(comment.id, comment);
  }

  forget(commentId: string): void {
    this.deleted.add(commentId);
    this.known.delete(commentId);
  }

  isDeleted = (commentId: string): boolean => this.deleted.has(commentId);

  /** Whether a passage pasted into a document brings its comment: copied, it leaves it there; cut, it takes it along. */
  comesWith(commentId: string, { id, projectId }: DocumentRecord): boolean {
    const comment = this.known.get(commentId);
    if (!comment) return this.stored.get(id)?.has(commentId) === true;
    if (comment.documentId !== id && this.isInText(comment)) return false;
    this.known.set(commentId, { ...comment, projectId, documentId: id });
    return true;
  }

  /** What was cut a moment ago may not be saved yet. */
  private isInText({ id, documentId }: DocumentCommentRecord): boolean {
    const unsaved = this.saving.unsavedContent(documentId);
    const places =
      unsaved === undefined ? this.stored.get(documentId) : new Set(extractCommentIdsFromHtml(unsaved));
    return places?.has(id) === true;
  }

  private async follow({ documentId, content }: StoredContent): Promise<void> {
    const own = [...this.known.values()].filter((comment) => comment.documentId === documentId);
    const after = new Set(extractCommentIdsFromHtml(content));
    const before = this.stored.get(documentId) ?? after;
    const changes = createdCommentHistoryChanges(
      own.map(({ id }) => id),
      before,
      after,
    );
    this.stored.set(documentId, after);
    if (changes.length === 0) return;
    const returned = changes.filter(({ action }) => action === 'restore');
    // Before the next save, which may lack the place again.
    await this.saving.inTurn(() =>
      this.restore(
        documentId,
        returned.map(({ commentId }) => commentId),
      ),
    );
    this.listeners?.onChanged();
  }

  private async restore(documentId: string, ids: string[]): Promise<void> {
    const missing = new Set<string>();
    for (const id of ids) {
      const comment = this.known.get(id);
      if (!comment) continue;
      await window.lorewick.comments.restore(comment).catch(() => missing.add(id));
    }
    if (missing.size === 0) return;
    // The next save of the text tries again.
    const places = [...(this.stored.get(documentId) ?? [])].filter((id) => !missing.has(id));
    this.stored.set(documentId, new Set(places));
    this.listeners?.onFailed();
  }
}

const records = new WeakMap<SaveSession, CommentRecords>();

/** One for each workspace, like its saves: a place may come back with a save that ends after the editor has gone. */
export function commentRecords(saving: SaveSession): CommentRecords {
  const known = records.get(saving) ?? new CommentRecords(saving);
  records.set(saving, known);
  return known;
}
