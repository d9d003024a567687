import type { FindRequest, FindResult } from '../../shared/records';
import type { ShellWindow } from '../shell';

const longestText = 500;

function parseFindRequest(value: unknown): FindRequest {
  const request = (value ?? {}) as Record<keyof FindRequest, unknown>;
  const { text, forward, findNext, generation } = request;
  const isValid =
    typeof text === 'string' &&
    text.trim() !== '' &&
    text.length <= longestText &&
    typeof forward === 'boolean' &&
    typeof findNext === 'boolean' &&
    Number.isSafeInteger(generation) &&
    (generation as number) >= 0;
  if (!isValid) throw new Error('Invalid Find request');
  return value as FindRequest;
}

interface FindController {
  start(value: unknown): void;
  stop(): void;
}

type FindPage = Pick<ShellWindow, 'find' | 'stopFind' | 'onFound'>;

/** The text search in a window's page. Results of a search that was replaced or stopped are ignored. */
export function createFindInViewController(
  page: FindPage,
  notify: (result: FindResult) => void,
): FindController {
  let active: { requestId: number; generation: number } | null = null;
  page.onFound(({ requestId, ...report }) => {
    if (active?.requestId !== requestId) return;
    if (report.finalUpdate) page.stopFind('keep');
    notify({ generation: active.generation, ...report });
  });
  return {
    start(value) {
      const { text, forward, findNext, generation } = parseFindRequest(value);
      if (!findNext) page.stopFind('clear');
      active = { requestId: page.find(text, { forward }), generation };
    },
    stop() {
      active = null;
      page.stopFind('clear');
    },
  };
}

/** The search of each open window, by the window's ID. */
export const findControllers = new Map<number, FindController>();
