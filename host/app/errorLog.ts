import { appendFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

const MOST_BYTES = 200_000;

/** Kind, code and place of an error. Its message may hold the author's words, and names of folders. */
function describe(error: Error): string {
  const { name, code = '', stack = '', cause } = error as NodeJS.ErrnoException;
  const places = stack.split('\n').filter((line) => /^ +at /.test(line));
  const shown = places.map((line) => line.replace(/(\(|at (?:async )?)(?:file:|[A-Z]:|\/).*[\\/]/, '$1'));
  const text = [`${name} ${code}`.trim(), ...shown].join('\n');
  return cause instanceof Error ? `${text}\n  because of ${describe(cause)}` : text;
}

/** What a call of `console.error` says of a fault. A text alone is meant for the terminal, and may say more. */
const describeCall = (values: unknown[]): string =>
  values
    .filter((value) => typeof value !== 'string' || values.length > 1)
    .map((value) => (value instanceof Error ? describe(value) : String(JSON.stringify(value))))
    .join(' ');

/**
 * Nobody sees the terminal of an installed application: its errors are also kept in a file of the data folder, for
 * whoever helps the author.
 */
export function keepErrors(dataFolder: string, version: string): void {
  const path = join(dataFolder, 'errors.log');
  const note = (values: unknown[]): void => {
    try {
      const text = describeCall(values);
      if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > MOST_BYTES) rmSync(path);
      if (text) appendFileSync(path, `${new Date().toISOString()} ${version} ${text}\n`, { mode: 0o600 });
    } catch {} // a full disk, perhaps the very fault
  };
  for (const name of ['error', 'warn'] as const) {
    const print = console[name];
    console[name] = (...values) => {
      note(values);
      print(...values);
    };
  }
  process.on('uncaughtExceptionMonitor', (error) => note([error]));
}
