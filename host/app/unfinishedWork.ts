import { setTimeout as wait } from 'node:timers/promises';
import { say } from '../shell/language';
import { session } from './session';

type Message = Parameters<typeof say>[0];

/** What an author waits for and would lose with the window, each with what the question about it says. */
const running = new Map<Promise<unknown>, Message>();

export async function keepingWindow<Answer>(message: Message, work: Promise<Answer>): Promise<Answer> {
  running.set(work, message);
  try {
    return await work;
  } finally {
    running.delete(work);
  }
}

/** False when the author would rather wait for it. */
export async function mayStopWork(): Promise<boolean> {
  const [message] = running.values();
  if (!message) return true;
  const answer = await session.shell.messageBox({
    kind: 'question',
    title: 'The Lorewick',
    message: say(message),
    detail: say('If you close now, it will not be finished. Your workspace stays as it is.'),
    buttons: [say('Keep open'), say('Close anyway')],
    defaultButton: 0,
    cancelButton: 0,
  });
  return answer === 1;
}

/** Until nothing runs any more, but no longer than a minute: it may wait for an answer that never comes. */
export const whenWorkIsDone = async (): Promise<unknown> =>
  Promise.race([Promise.allSettled(running.keys()), wait(60_000, undefined, { ref: false })]);
