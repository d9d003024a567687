interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  tdur?: number;
}

/** In milliseconds of the processor's time, which stays the same while other programs are busy; of the page's thread. */
export function longestTask(trace: Uint8Array | undefined): number {
  const events: TraceEvent[] = JSON.parse(new TextDecoder().decode(trace)).traceEvents;
  const heard = events.find(({ name }) => name === 'EventDispatch');
  const tasks = events.filter(
    ({ name, pid, tid }) => name.endsWith('RunTask') && pid === heard?.pid && tid === heard.tid,
  );
  return Math.max(0, ...tasks.map(({ tdur = 0 }) => tdur / 1000));
}

/** One line that `npm run measure` prints. */
export interface Measurement {
  what: string;
  value: string;
  /** What the value is to be compared with, measured in the same run. */
  against: string;
  aim: string;
}
