/** How long a key that is pressed meanwhile may have to wait. */
const SLICE_MS = 8;

/** Called between small steps of a long piece of work: lets the window answer, and throws once the work is not wanted. */
export type Breathe = () => Promise<void>;

export function createBreathing(signal: AbortSignal): Breathe {
  let sliceEnd = performance.now() + SLICE_MS;
  return async () => {
    if (performance.now() < sliceEnd) return;
    await nextTask();
    signal.throwIfAborted();
    sliceEnd = performance.now() + SLICE_MS;
  };
}

/** What waits in the window goes first. A timer would add a pause of its own each time. */
const nextTask = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
