import type { BridgeTree, EventDeclaration, RequestDeclaration } from './define';
import type { ListPath } from './documentLists';

/** What the page sends: an id for the request, the channel and the declared arguments. */
export type RequestMessage = [id: number, channel: string, args: unknown[]];

/** What the host sends: the response to a request, its error message, or an event. */
export type HostMessage =
  /** `documentsAt` is the path of a packed list of documents in the response: see `documentLists.ts`. */
  | { id: number; answer?: unknown; documentsAt?: ListPath }
  | { id: number; failure: string }
  | { event: string; payload?: unknown };

// The key of objects that replace values that JSON lacks, such as undefined: those would otherwise arrive as null.
const markKey = '\u0000';
const marked = new Map<unknown, unknown>([
  ['undefined', undefined],
  ['NaN', Number.NaN],
  ['Infinity', Number.POSITIVE_INFINITY],
  ['-Infinity', Number.NEGATIVE_INFINITY],
]);

function mark(this: unknown, _key: string, value: unknown): unknown {
  if (typeof value === 'function' || typeof value === 'symbol')
    throw new TypeError('Only plain data crosses between interface and host.');
  const isLost =
    (value === undefined && Array.isArray(this)) || (typeof value === 'number' && !Number.isFinite(value));
  return isLost ? { [markKey]: String(value) } : value;
}

function restore(value: unknown): unknown {
  if (value === null || typeof value !== 'object') return value;
  if (markKey in value) return marked.get(value[markKey]);
  for (const [key, inner] of Object.entries(value)) {
    const restored = restore(inner);
    if (restored !== inner) (value as Record<string, unknown>)[key] = restored;
  }
  return value;
}

export const encode = (value: RequestMessage | HostMessage): string => JSON.stringify(value, mark);

export function decode(text: string): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes('{"\\u0000":') ? restore(value) : value;
}

const failurePrefix = (channel: string) => `Error invoking remote method '${channel}': `;

/**
 * The error message that the interface gets for a failed request. Screens search it for codes in capitals. A TypeError
 * is marked as one: it is a bug, and its message is nothing for authors.
 */
export function failureText(channel: string, error: unknown): string {
  const name = error instanceof TypeError ? 'TypeError' : 'Error';
  return `${failurePrefix(channel)}${name}: ${error instanceof Error ? error.message : String(error)}`;
}

/** Extracts the host's message for the author. Returns "" for codes, bugs and system errors such as "EISDIR: …". */
export function sentenceOfFailure(message: string): string {
  const sentence = message
    .replace(/^Error invoking remote method '[^']*':\s*/i, '')
    .replace(/^Error: /i, '')
    .trim();
  return /^(E[A-Z]{2,}\b|TypeError: |[A-Z]+_)/.test(sentence) ? '' : sentence;
}

export const isRequest = (member: BridgeTree[string]): member is RequestDeclaration =>
  'channel' in member && typeof member.channel === 'string';

export const isEvent = (member: BridgeTree[string]): member is EventDeclaration =>
  'event' in member && typeof member.event === 'string';

export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
