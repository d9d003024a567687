const LONGEST_SLICE_MS = 10;

/** Lets the browser render and handle input. */
export const yieldToBrowser = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** A long task awaits this repeatedly. Every 10 ms it yields to the browser, so that the page doesn't freeze. */
export type Pace = () => Promise<void>;

/** Once `signal` is aborted, the returned function throws at its next pause, and so ends the task. */
export function startPacing(signal?: AbortSignal): Pace {
  let began = performance.now();
  return async () => {
    if (performance.now() - began < LONGEST_SLICE_MS) return;
    await yieldToBrowser();
    signal?.throwIfAborted();
    began = performance.now();
  };
}
