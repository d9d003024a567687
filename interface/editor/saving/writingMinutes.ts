const WRITING_MINUTE_INTERVAL_MS = 60_000;
const WRITING_ACTIVITY_WINDOW_MS = 120_000;

/** Records a minute for every minute in which the author was at work. Answers how to stop. */
export function countWritingMinutes(recordMinutes: (minutes: number) => void): () => void {
  let lastActive = Date.now();
  const noteActivity = () => {
    lastActive = Date.now();
  };
  const tick = setInterval(() => {
    const isActive = Date.now() - lastActive < WRITING_ACTIVITY_WINDOW_MS;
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
