import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { validateNativeAuthorState } from '../../shared/nativeAuthorState';
import type { NativeAuthorState } from '../../shared/records';

/** The application's window, as far as a backup needs it. */
export interface BackupPage {
  readonly alive: boolean;
  call(hook: string, args: unknown[], options?: { timeoutMs?: number }): Promise<unknown>;
}

export type CaptureAuthorState = (databasePath: string, projectIds: string[]) => Promise<NativeAuthorState>;

export const BACKUP_PREPARATION_FAILED =
  'Your writing could not be safely prepared for backup. Save any open edits and try again. Your current version is unchanged.';

type Stage = 'prepare' | 'capture' | 'confirm' | 'release';

/** Thrown if the interface can't take part in a backup, as with unsaved writing. `reason` is a code for support. */
export class RendererBackupError extends Error {
  constructor(
    readonly stage: Stage,
    readonly reason: string,
    options?: ErrorOptions,
  ) {
    super(BACKUP_PREPARATION_FAILED, options);
    this.name = 'RendererBackupError';
  }
}

/** The errors with which the interface refuses to take part in a backup, each with its `reason` for support. */
const REFUSALS: [text: string, reason: string][] = [
  ['Save open edits before preparing a backup.', 'renderer-not-ready'],
  ['Backup preparation expired.', 'request-expired'],
  ['Writing is still waiting to be saved.', 'pending-save'],
];

const preparationReason = (error: unknown): string =>
  REFUSALS.find(([text]) => error instanceof Error && error.message.includes(text))?.[1] ??
  'renderer-call-failed';

const LIMIT_MS = 30_000;

async function boundedRendererCall(
  page: BackupPage | null,
  stage: Stage,
  ...args: unknown[]
): Promise<unknown> {
  if (!page?.alive) throw new RendererBackupError(stage, 'renderer-unavailable');
  try {
    return await page.call(`__lorewickNativeBackup.${stage}`, args, { timeoutMs: LIMIT_MS });
  } catch (cause) {
    throw new RendererBackupError(stage, preparationReason(cause), { cause });
  }
}

/**
 * Runs a backup while the interface has saved everything and is locked against input. The backup can `capture` the
 * author's settings, which only the interface has.
 */
export async function withRendererBackup<T>(
  page: BackupPage | null,
  databasePath: string,
  operation: (capture: CaptureAuthorState) => Promise<T>,
): Promise<T> {
  const requestId = randomUUID();
  const capture: CaptureAuthorState = async (key, projectIds) => {
    const state = await boundedRendererCall(page, 'capture', requestId, key, projectIds);
    try {
      validateNativeAuthorState(state);
    } catch (cause) {
      throw new RendererBackupError('capture', 'author-state-invalid', { cause });
    }
    return state;
  };
  try {
    const answer = await boundedRendererCall(page, 'prepare', requestId, databasePath);
    if (!isDeepStrictEqual(answer, { ok: true, requestId, databasePath })) {
      throw new RendererBackupError('prepare', 'acknowledgement-invalid');
    }
    const result = await operation(capture);
    if ((await boundedRendererCall(page, 'confirm', requestId)) !== true) {
      throw new RendererBackupError('confirm', 'lock-lost');
    }
    return result;
  } finally {
    await boundedRendererCall(page, 'release', requestId).catch(() => {});
  }
}
