import { expect, test, vi } from 'vitest';
import { type BackupPage, withRendererBackup } from './handshake';
import { authorState } from './testBackups';

const KEY = '/library/lorewick.db';
type Answers = Partial<Record<'prepare' | 'capture' | 'confirm', (...args: unknown[]) => unknown>>;

/** A window whose interface agrees to a backup, unless `answers` replace some of its answers. */
function openPage(answers: Answers = {}) {
  const calls: string[] = [];
  const all: Answers = {
    prepare: (requestId, databasePath) => ({ ok: true, requestId, databasePath }),
    capture: () => authorState('novel', 'Eyes'),
    confirm: () => true,
    ...answers,
  };
  const call: BackupPage['call'] = async (hook, args) => {
    const step = hook.replace('__lorewickNativeBackup.', '') as keyof Answers;
    calls.push(step);
    return all[step]?.(...args);
  };
  return { alive: true, call, calls };
}

const saying = (text: string) => () => {
  throw new Error(`Error: ${text}\n    at prepare`);
};

test('the interface is locked during a backup, and unlocked afterwards', async () => {
  const page = openPage();
  const answer = withRendererBackup(page, KEY, async (capture) => {
    page.calls.push('copy');
    return capture(KEY, ['novel']);
  });
  expect(await answer).toEqual(authorState('novel', 'Eyes'));
  expect(page.calls).toEqual(['prepare', 'copy', 'capture', 'confirm', 'release']);
});

test.each<[reason: string, stage: string, answers: Answers]>([
  ['renderer-not-ready', 'prepare', { prepare: saying('Save open edits before preparing a backup.') }],
  ['request-expired', 'prepare', { prepare: saying('Backup preparation expired.') }],
  ['pending-save', 'prepare', { prepare: saying('Writing is still waiting to be saved.') }],
  ['renderer-call-failed', 'prepare', { prepare: saying('The page did not answer.') }],
  ['acknowledgement-invalid', 'prepare', { prepare: () => undefined }],
  [
    'acknowledgement-invalid',
    'prepare',
    { prepare: (requestId) => ({ ok: true, requestId, databasePath: '' }) },
  ],
  ['author-state-invalid', 'capture', { capture: () => ({ version: 1 }) }],
  ['lock-lost', 'confirm', { confirm: () => false }],
])('a page that cannot hold still is refused: %s', async (reason, stage, answers) => {
  const page = openPage(answers);
  const refused = withRendererBackup(page, KEY, (capture) => capture(KEY, ['novel']));
  await expect(refused).rejects.toMatchObject({
    reason,
    stage,
    message: expect.stringMatching(/^Your writing could not be safely prepared for backup\./),
  });
  expect(page.calls.at(-1)).toBe('release');
});

test('without a window nothing begins', async () => {
  const copy = vi.fn();
  await expect(withRendererBackup(null, KEY, copy)).rejects.toMatchObject({ reason: 'renderer-unavailable' });
  expect(copy).not.toHaveBeenCalled();
});
