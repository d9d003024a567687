import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DiscoveryDiagnostics } from '../../shared/records';
import type { LibrarySafetyGateResult } from './gate';
import { DIAGNOSTICS_FILE } from './paths';

/** Saves why this start chose its library, for Recovery. Errors are ignored: on a full disk the window still opens. */
export function persistDiscoveryDiagnostics(userDataPath: string, diagnostics: DiscoveryDiagnostics): void {
  try {
    mkdirSync(userDataPath, { recursive: true });
    writeFileSync(join(userDataPath, DIAGNOSTICS_FILE), `${JSON.stringify(diagnostics, null, 2)}\n`);
  } catch {}
}

export function readDiscoveryDiagnostics(userDataPath: string): DiscoveryDiagnostics | null {
  try {
    return JSON.parse(readFileSync(join(userDataPath, DIAGNOSTICS_FILE), 'utf8'));
  } catch {
    return null;
  }
}

export const applyGateToDiagnostics = (
  diagnostics: DiscoveryDiagnostics,
  { passed, failedChecks }: Pick<LibrarySafetyGateResult, 'passed' | 'failedChecks'>,
): DiscoveryDiagnostics => ({ ...diagnostics, gate: { passed, failedChecks } });
