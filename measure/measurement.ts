interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  tdur?: number;
}

/** The longest task of the page's main thread, in milliseconds of CPU time, which other programs hardly change. */
export function longestTask(trace: Uint8Array | undefined): number {
  const events: TraceEvent[] = JSON.parse(new TextDecoder().decode(trace)).traceEvents;
  const pageEvent = events.find(({ name }) => name === 'EventDispatch');
  const tasks = events.filter(
    ({ name, pid, tid }) => name.endsWith('RunTask') && pid === pageEvent?.pid && tid === pageEvent.tid,
  );
  return Math.max(0, ...tasks.map(({ tdur = 0 }) => tdur / 1000));
}

/** One line that `npm run measure` prints. */
export interface Measurement {
  what: string;
  value: string;
  /** Details of the value, often a comparison from the same run. */
  against: string;
  aim: string;
}
