/** A long task yields about this often, so that a pressed key is handled soon. */
const SLICE_MS = 8;

/** Called between steps of a long task: yields to the event loop when due, then throws if the task was aborted. */
export type YieldIfDue = () => Promise<void>;

export function createYieldIfDue(signal: AbortSignal): YieldIfDue {
  let sliceEnd = performance.now() + SLICE_MS;
  return async () => {
    if (performance.now() < sliceEnd) return;
    await nextTask();
    signal.throwIfAborted();
    sliceEnd = performance.now() + SLICE_MS;
  };
}

/** Resolves in a new task, so that pending input can be handled first. `setTimeout` would add delays. */
const nextTask = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
