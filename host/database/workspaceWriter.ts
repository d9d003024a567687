import { AsyncLocalStorage } from 'node:async_hooks';

/**
 * The write queue of a workspace: runs one operation at a time, in the order of the calls. An operation that is called
 * from inside a running one runs at once, as a part of it.
 */
export class WorkspaceWriter {
  #tail: Promise<unknown> = Promise.resolve();
  #pending = 0;
  // Tells whether a call comes from inside the running operation, also after an `await` there.
  readonly #context = new AsyncLocalStorage<{ active: boolean }>();

  /** The number of operations that are queued or running. */
  get pending(): number {
    return this.#pending;
  }

  get busy(): boolean {
    return this.#pending > 0;
  }

  /** Whether the caller runs inside an operation that has not finished yet. */
  get ownsContext(): boolean {
    return this.#context.getStore()?.active === true;
  }

  async run<T>(operation: () => Promise<T>): Promise<T> {
    if (this.ownsContext) return operation();
    this.#pending++;
    const finished = this.#tail.then(() => this.#runNow(operation));
    this.#tail = finished.catch(() => {}); // a failure reaches its caller, and doesn't stop the queue
    return finished;
  }

  async #runNow<T>(operation: () => Promise<T>): Promise<T> {
    const state = { active: true };
    try {
      return await this.#context.run(state, operation);
    } finally {
      state.active = false;
      this.#pending--;
    }
  }
}
