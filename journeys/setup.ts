import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { removeFolder } from './launch';

const root = join(import.meta.dirname, '..');

/** Builds the application for all end-to-end tests. At the end, this build and all temporary files are deleted. */
export default function setup(project: TestProject): () => void {
  const builtFolder = join(root, `dist/journeys-${process.pid}`);
  execFileSync(process.execPath, [join(root, 'scripts/journeys.mjs'), builtFolder], { stdio: 'inherit' });
  project.provide('builtFolder', builtFolder);
  const temporary = mkdtempSync(join(tmpdir(), 'lorewick-'));
  process.env.TMPDIR = temporary;
  return () => [builtFolder, temporary].forEach(removeFolder);
}
