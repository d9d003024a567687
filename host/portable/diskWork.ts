import { setImmediate } from 'node:timers/promises';

const AT_ONCE = 16;

/** Reads and writes that go on while the next ones are prepared: the disk answers many questions as fast as one. */
export class DiskWork {
  readonly #running = new Set<Promise<void>>();
  #failure: { error: unknown } | null = null;

  /** Fails for earlier work. */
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

/** Lets the host answer others in the middle of long work that never waits for the disk. */
export class Pauses {
  #since = performance.now();

  async take(): Promise<void> {
    if (performance.now() - this.#since < LONGEST_STRETCH_MS) return;
    await setImmediate();
    this.#since = performance.now();
  }
}
