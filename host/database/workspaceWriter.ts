import { AsyncLocalStorage } from 'node:async_hooks';

/**
 * Runs changes one at a time, in the order they were asked for. A change that is asked for by a running change
 * runs at once, as part of it.
 */
export class WorkspaceWriter {
  #tail: Promise<unknown> = Promise.resolve();
  #pending = 0;
  // Follows the calls of an operation across its waits, so that others cannot pass for it meanwhile.
  readonly #context = new AsyncLocalStorage<{ active: boolean }>();

  /** Operations queued or running. */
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
    this.#tail = finished.catch(() => {}); // a failure is its caller's alone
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
