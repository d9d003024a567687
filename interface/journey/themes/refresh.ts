/** Loads one after another: whoever asks while one runs gets the next, however many ask. */
export function createRefresh(load: (isWanted: () => boolean) => Promise<void>, pauseMs: number) {
  let isStopped = false;
  let isRunning = false;
  let isAskedAgain = false;
  let lastStart = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function refresh(): void {
    if (isStopped) return;
    if (isRunning) {
      isAskedAgain = true;
      return;
    }
    clearTimeout(timer);
    timer = undefined;
    isRunning = true;
    isAskedAgain = false;
    lastStart = performance.now();
    load(() => !isStopped)
      .catch(() => {
        // What was loaded before stays, and the next occasion tries again.
      })
      .finally(() => {
        isRunning = false;
        if (isAskedAgain) refresh();
      });
  }

  return {
    refresh,
    /** For what happens all the time: not before the pause since the last load is over. */
    refreshSoon(): void {
      timer ??= setTimeout(refresh, Math.max(0, lastStart + pauseMs - performance.now()));
    },
    stop(): void {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
