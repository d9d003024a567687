/*
 * Checks that a pause turns away new saves of its document at once, ends only when the saves
 * already begun have settled, and leaves other documents alone.
 */
import { expect, test, vi } from 'vitest';
import { EditorDocumentLifecycle } from './lifecycle';

/**
 * The promise's executor runs synchronously, so the placeholders are replaced before the functions
 * are returned.
 */
function pendingSave() {
  let resolve = (_: string) => {};
  let reject = (_: Error) => {};
  const promise = new Promise<string>((onSaved, onFailed) => {
    resolve = onSaved;
    reject = onFailed;
  });
  return { promise, resolve, reject };
}

test('a deletion waits for every save under way and lets no other begin', async () => {
  const lifecycle = new EditorDocumentLifecycle();
  const first = pendingSave();
  const second = pendingSave();
  const saves = [lifecycle.save('a', () => first.promise), lifecycle.save('a', () => second.promise)];
  const failure = expect(saves[1]).rejects.toThrow('disk full');
  const paused = vi.fn();
  const pause = lifecycle.pause('a').then(paused);

  const late = vi.fn(async () => 'saved');
  expect(await lifecycle.save('a', late)).toBeUndefined();
  expect(late).not.toHaveBeenCalled();
  expect(await lifecycle.save('b', late)).toBe('saved');

  second.reject(new Error('disk full'));
  await failure;
  // One save has failed, but the first is still open, so the pause must go on.
  expect(paused).not.toHaveBeenCalled();
  first.resolve('saved');
  await pause;
  expect(await saves[0]).toBe('saved');

  lifecycle.resume('a');
  expect(await lifecycle.save('a', late)).toBe('saved');
});
