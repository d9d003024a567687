/** One line that `npm run measure` prints. */
export interface Measurement {
  what: string;
  value: string;
  /** What the value is to be compared with, measured in the same run. */
  against: string;
  aim: string;
}
