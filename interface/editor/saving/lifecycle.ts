/**
 * Every save of a document passes through here. Before a document is deleted its saves are held back and those under
 * way are waited for: none may bring it back, or overwrite it, once the deletion has begun.
 */
export class EditorDocumentLifecycle {
  private readonly blocked = new Set<string>();
  private readonly writes = new Map<string, Set<Promise<unknown>>>();

  isWritable(id: string): boolean {
    return !this.blocked.has(id);
  }

  /** Done when every save under way has ended, well or badly. */
  async pause(id: string): Promise<void> {
    this.blocked.add(id);
    await Promise.allSettled(this.writes.get(id) ?? []);
  }

  resume(id: string): void {
    this.blocked.delete(id);
  }

  /** Runs nothing and answers undefined while the document is paused. */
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
