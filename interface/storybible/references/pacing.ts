const LONGEST_SLICE_MS = 10;

/** Lets the page draw and answer the author. */
export const giveTurn = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** Awaited again and again in long work: it rests when the page has waited long enough. */
export type Pace = () => Promise<void>;

/** Also ends the work, by throwing, once nobody wants it any more. */
export function startPacing(signal?: AbortSignal): Pace {
  let began = performance.now();
  return async () => {
    if (performance.now() - began < LONGEST_SLICE_MS) return;
    await giveTurn();
    signal?.throwIfAborted();
    began = performance.now();
  };
}
