import { setImmediate } from 'node:timers/promises';

const AT_ONCE = 16;

/** Runs up to 16 reads or writes in parallel, while the caller prepares the next ones. */
export class DiskWork {
  readonly #running = new Set<Promise<void>>();
  #failure: { error: unknown } | null = null;

  /** Starts a task. Waits only if too many are running, and throws if an earlier one has failed. */
  async start(work: () => Promise<void>): Promise<void> {
    this.#report();
    const running = work()
      .catch((error) => {
        this.#failure ??= { error };
      })
      .finally(() => this.#running.delete(running));
    this.#running.add(running);
    if (this.#running.size >= AT_ONCE) await Promise.race(this.#running);
  }

  async finish(): Promise<void> {
    await Promise.all(this.#running);
    this.#report();
  }

  #report(): void {
    if (this.#failure) throw this.#failure.error;
  }
}

const LONGEST_STRETCH_MS = 12;

/** Keeps the host responsive in a long computation: `take` yields to the event loop if 12 ms have passed. */
export class Pauses {
  #since = performance.now();

  async take(): Promise<void> {
    if (performance.now() - this.#since < LONGEST_STRETCH_MS) return;
    await setImmediate();
    this.#since = performance.now();
  }
}
