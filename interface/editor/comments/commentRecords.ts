import type { DocumentCommentRecord, DocumentRecord } from '../../../shared/records';
import { extractCommentIdsFromHtml } from '../../../shared/text/comments';
import type { SaveSession, StoredContent } from '../saving/saveSession';

interface CommentHistoryChange {
  commentId: string;
  action: 'delete' | 'restore';
}

/** Compares the comment ids in a document's text before and after a change: which comments are deleted or restored? */
const createdCommentHistoryChanges = (
  trackedIds: Iterable<string>,
  before: ReadonlySet<string>,
  after: ReadonlySet<string>,
): CommentHistoryChange[] =>
  [...trackedIds]
    .filter((id) => before.has(id) !== after.has(id))
    .map((commentId) => ({ commentId, action: after.has(commentId) ? 'restore' : 'delete' }));

interface CommentListeners {
  /** Comments were deleted or restored in the database. */
  onChanged(): void;
  onFailed(): void;
}

/**
 * A cache of comments that outlives their deletion. The host deletes a comment with the first save whose text lacks its
 * mark. If undo or a paste brings the mark back, the comment is restored from this cache.
 */
export class CommentRecords {
  listeners: CommentListeners | null = null;
  private readonly known = new Map<string, DocumentCommentRecord>();
  /** Comments that the author has deleted: they are never restored. */
  private readonly deleted = new Set<string>();
  /** By document id: the ids of the comments in its saved text. */
  private readonly stored = new Map<string, ReadonlySet<string>>();

  constructor(private readonly saving: SaveSession) {
    saving.onStored((stored) => void this.handleSave(stored));
  }

  open({ id, content }: DocumentRecord): void {
    const ids = extractCommentIdsFromHtml(content ?? '');
    this.stored.set(id, new Set(ids));
    // A restored backup brings deleted comments back: the next undo would delete them again.
    for (const commentId of ids) this.deleted.delete(commentId);
  }

  /** Adds a document's comments to the cache, which keeps those that the host has deleted since. */
  async read(documentId: string): Promise<void> {
    for (const comment of (await window.lorewick.comments.list(documentId)) ?? []) this.remember(comment);
  }

  /** Adds a comment that was just created. */
  add(comment: DocumentCommentRecord): void {
    this.remember(comment);
    this.stored.set(comment.documentId, new Set(this.stored.get(comment.documentId)).add(comment.id));
  }

  /**
   * A comment that was pasted into another text stays there, although the host may still have it in the old one. But a
   * restored backup may have brought it back there, with its mark.
   */
  private remember(comment: DocumentCommentRecord): void {
    if (this.deleted.has(comment.id)) return;
    const known = this.known.get(comment.id) ?? comment;
    const isBack = known.documentId !== comment.documentId && this.isInText(comment);
    const { projectId, documentId } = isBack ? comment : known;
    this.known.set(comment.id, { ...comment, projectId, documentId });
  }

  forget(commentId: string): void {
    this.deleted.add(commentId);
    this.known.delete(commentId);
  }

  isDeleted = (commentId: string): boolean => this.deleted.has(commentId);

  /** Whether a pasted passage keeps its comment: not if another document's text still has the comment. */
  comesWith(commentId: string, { id, projectId }: DocumentRecord): boolean {
    const comment = this.known.get(commentId);
    if (!comment) return this.stored.get(id)?.has(commentId) === true;
    if (comment.documentId !== id && this.isInText(comment)) return false;
    this.known.set(commentId, { ...comment, projectId, documentId: id });
    return true;
  }

  /** Whether a comment is still in its document's text. Looks at unsaved text first: its passage may have been cut. */
  private isInText({ id, documentId }: DocumentCommentRecord): boolean {
    const unsaved = this.saving.unsavedContent(documentId);
    const ids =
      unsaved === undefined ? this.stored.get(documentId) : new Set(extractCommentIdsFromHtml(unsaved));
    return ids?.has(id) === true;
  }

  private async handleSave({ documentId, content }: StoredContent): Promise<void> {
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
    // Restores the comments before the next save, whose text may lack their marks again.
    await this.saving.runExclusive(() =>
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
    // Forgets the comments that couldn't be restored, so that the next save tries to restore them again.
    const remaining = [...(this.stored.get(documentId) ?? [])].filter((id) => !missing.has(id));
    this.stored.set(documentId, new Set(remaining));
    this.listeners?.onFailed();
  }
}

const records = new WeakMap<SaveSession, CommentRecords>();

/** The comment cache of a save session. It outlives the editor: saves that end later may have to restore comments. */
export function commentRecords(saving: SaveSession): CommentRecords {
  const known = records.get(saving) ?? new CommentRecords(saving);
  records.set(saving, known);
  return known;
}
