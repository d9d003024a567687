const WRITING_MINUTE_INTERVAL_MS = 60_000;
const WRITING_ACTIVITY_WINDOW_MS = 120_000;

/** Calls `recordMinutes` every minute while the author is active. Returns a function that stops it. */
export function countWritingMinutes(recordMinutes: (minutes: number) => void): () => void {
  // A monotonic clock: if `Date.now` were set back, the hours after the last key would count as activity.
  let lastActive = performance.now();
  const noteActivity = () => {
    lastActive = performance.now();
  };
  const tick = setInterval(() => {
    const isActive = performance.now() - lastActive < WRITING_ACTIVITY_WINDOW_MS;
    if (isActive && document.visibilityState === 'visible') recordMinutes(1);
  }, WRITING_MINUTE_INTERVAL_MS);
  window.addEventListener('keydown', noteActivity, true);
  window.addEventListener('mousedown', noteActivity, true);
  return () => {
    clearInterval(tick);
    window.removeEventListener('keydown', noteActivity, true);
    window.removeEventListener('mousedown', noteActivity, true);
  };
}
