import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { logErrorsToFile } from './errorLog';

test('the log tells where something failed, and nothing that the author wrote', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-log-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const cause = Object.assign(new Error('/home/ann/Low Water'), { code: 'ENOSPC' });
  logErrorsToFile(folder, '1.2.0');
  console.error('The workspace did not close well.', new TypeError('Low Water', { cause }));
  console.error('"Low Water" could not be exported.');
  const log = readFileSync(join(folder, 'errors.log'), 'utf8');
  expect(log).toMatch(/1\.2\.0 "The workspace did not close well\." TypeError\n +at errorLog\.test\.ts:\d/);
  expect(log).toContain('because of Error ENOSPC\n');
  expect(log).not.toMatch(/Low Water|home/);
});
