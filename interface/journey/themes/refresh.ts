/** Runs one load at a time. Any number of calls during a load cause a single further one. */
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
        // A failed load is ignored: the next refresh tries again.
      })
      .finally(() => {
        isRunning = false;
        if (isAskedAgain) refresh();
      });
  }

  return {
    refresh,
    /** Throttled, for frequent events: loads at the earliest `pauseMs` after the start of the last load. */
    refreshThrottled(): void {
      timer ??= setTimeout(refresh, Math.max(0, lastStart + pauseMs - performance.now()));
    },
    stop(): void {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
