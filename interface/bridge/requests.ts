import type { Lorewick } from '../../shared/bridge';
import { bridge } from '../../shared/bridge';
import type { BridgeTree } from '../../shared/bridge/define';
import { HeldDocuments, type TakeText } from '../../shared/bridge/documentLists';
import { decode, encode, type HostMessage, isEvent, isRequest } from '../../shared/bridge/wire';

interface Waiting {
  resolve(answer: unknown): void;
  reject(failure: Error): void;
}

const waiting = new Map<number, Waiting>();
const listeners = new Map<string, Set<(payload: unknown) => void>>();
const documents = new HeldDocuments();
let lastId = 0;

/** Sends one request and answers as the host does. */
export function ask(channel: string, args: unknown[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    lastId += 1;
    const message = encode([lastId, channel, args]);
    waiting.set(lastId, { resolve, reject });
    globalThis.__lorewickRequest(message);
  });
}

/** Most chapters are not opened in a sitting: their texts stay the bytes that they came as. */
function textsIn(bytes: Uint8Array): TakeText {
  let at = 0;
  return (byteLength) => {
    const own = bytes.subarray(at, at + byteLength);
    if (own.length < byteLength) throw new Error('The texts of this answer are not whole.');
    at += byteLength;
    let text: string | undefined;
    return () => (text ??= new TextDecoder('utf-8', { ignoreBOM: true }).decode(own));
  };
}

/** `texts` are what followed the message. */
export function receive(text: string, texts = new Uint8Array()): void {
  const message = decode(text) as HostMessage;
  if ('event' in message) {
    for (const listener of [...(listeners.get(message.event) ?? [])]) listener(message.payload);
    return;
  }
  // Before the request counts as answered: when a list cannot be put together, the host follows with a failure.
  const answer =
    'failure' in message || !message.documentsAt
      ? undefined
      : documents.unpack(message.answer, message.documentsAt, textsIn(texts));
  const request = waiting.get(message.id);
  waiting.delete(message.id);
  if ('failure' in message) request?.reject(new Error(message.failure));
  else request?.resolve(answer ?? message.answer);
}

/** One message on the first line, and what belongs to it behind. */
export async function receiveFile(file: Blob): Promise<void> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const end = bytes.indexOf(10);
  receive(new TextDecoder().decode(bytes.subarray(0, end)), bytes.subarray(end + 1));
}

function subscribe(event: string, callback: (payload: unknown) => void): () => void {
  const all = listeners.get(event) ?? new Set();
  listeners.set(event, all);
  // A function of its own for each subscription, so that one callback may listen twice.
  const listener = (payload: unknown) => callback(payload);
  all.add(listener);
  return () => void all.delete(listener);
}

function operations(tree: BridgeTree): Record<string, unknown> {
  const members = Object.entries(tree).map(([name, member]) => {
    if (isRequest(member))
      return [name, (...args: unknown[]) => ask(member.channel, args.slice(0, member.kinds.length))];
    if (isEvent(member))
      return [name, (callback: (payload: unknown) => void) => subscribe(member.event, callback)];
    return [name, operations(member)];
  });
  return Object.freeze(Object.fromEntries(members));
}

export const lorewick = (platform: Lorewick['platform']): Lorewick =>
  Object.freeze({ platform, phase: 'phase-10', ...operations(bridge) }) as unknown as Lorewick;
