/**
 * Runs the saves of one `SaveSession`, so that a deletion can block new ones and wait for those under way: once the
 * document is deleted, a save could only fail.
 */
export class EditorDocumentLifecycle {
  private readonly blocked = new Set<string>();
  private readonly writes = new Map<string, Set<Promise<unknown>>>();

  isWritable(id: string): boolean {
    return !this.blocked.has(id);
  }

  /** Blocks new saves. Resolves when those under way have succeeded or failed. */
  async pause(id: string): Promise<void> {
    this.blocked.add(id);
    await Promise.allSettled(this.writes.get(id) ?? []);
  }

  resume(id: string): void {
    this.blocked.delete(id);
  }

  /** Returns undefined, without running the operation, while the document's saves are blocked. */
  async save<Result>(id: string, operation: () => Promise<Result>): Promise<Result | undefined> {
    if (!this.isWritable(id)) return undefined;
    const write = operation();
    const writes = this.writes.get(id) ?? new Set();
    this.writes.set(id, writes.add(write));
    try {
      return await write;
    } finally {
      writes.delete(write);
      if (writes.size === 0) this.writes.delete(id);
    }
  }
}
