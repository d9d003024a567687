import { appendFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

const MOST_BYTES = 200_000;

/** The name, code and stack trace of an error. Its message is left out: it may contain the author's words or paths. */
function describe(error: Error): string {
  const { name, code = '', stack = '', cause } = error as NodeJS.ErrnoException;
  const frames = stack.split('\n').filter((line) => /^ +at /.test(line));
  const shown = frames.map((line) => line.replace(/(\(|at (?:async )?)(?:file:|[A-Z]:|\/).*[\\/]/, '$1'));
  const text = [`${name} ${code}`.trim(), ...shown].join('\n');
  return cause instanceof Error ? `${text}\n  because of ${describe(cause)}` : text;
}

/** The log entry for a console call or an uncaught exception. A lone text isn't logged: it may name a book. */
const describeCall = (values: unknown[]): string =>
  values
    .filter((value) => typeof value !== 'string' || values.length > 1) // a text beside other values is only their label
    .map((value) => (value instanceof Error ? describe(value) : String(JSON.stringify(value))))
    .join(' ');

/** Also writes errors to a file, for support: nobody sees the terminal of an installed application. */
export function logErrorsToFile(dataFolder: string, version: string): void {
  const path = join(dataFolder, 'errors.log');
  const log = (values: unknown[]): void => {
    try {
      const text = describeCall(values);
      if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > MOST_BYTES) rmSync(path);
      if (text) appendFileSync(path, `${new Date().toISOString()} ${version} ${text}\n`, { mode: 0o600 });
    } catch {} // ignored: the disk may be full
  };
  for (const name of ['error', 'warn'] as const) {
    const print = console[name];
    console[name] = (...values) => {
      log(values);
      print(...values);
    };
  }
  process.on('uncaughtExceptionMonitor', (error) => log([error]));
}
