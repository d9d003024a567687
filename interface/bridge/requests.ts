import type { Lorewick } from '../../shared/bridge';
import { bridge } from '../../shared/bridge';
import type { BridgeTree } from '../../shared/bridge/define';
import { ReceivedDocuments, type TakeText } from '../../shared/bridge/documentLists';
import { decode, encode, type HostMessage, isEvent, isRequest } from '../../shared/bridge/wire';
import { FollowingTexts } from './followingTexts';

interface Waiting {
  resolve(response: unknown): void;
  reject(failure: Error): void;
}

const waiting = new Map<number, Waiting>();
const listeners = new Map<string, Set<(payload: unknown) => void>>();
const documents = new ReceivedDocuments();
let lastId = 0;

/** Sends a request to the host and returns its response. */
export function sendRequest(channel: string, args: unknown[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    lastId += 1;
    const message = encode([lastId, channel, args]);
    waiting.set(lastId, { resolve, reject });
    globalThis.__lorewickRequest(message);
  });
}

const noTextFollows: TakeText = () => {
  throw new Error('The texts of this list are missing.');
};

/** Handles a message of the host. `takeText` reads the documents' texts if they follow the message in a file. */
export function receive(text: string, takeText = noTextFollows): void {
  const message = decode(text) as HostMessage;
  if ('event' in message) {
    for (const listener of [...(listeners.get(message.event) ?? [])]) listener(message.payload);
    return;
  }
  // The response is unpacked before its request is removed from `waiting`: if this throws, the host sends a failure.
  const answer =
    'failure' in message || !message.documentsAt
      ? undefined
      : documents.unpack(message.answer, message.documentsAt, takeText);
  const request = waiting.get(message.id);
  waiting.delete(message.id);
  if ('failure' in message) request?.reject(new Error(message.failure));
  else request?.resolve(answer ?? message.answer);
}

/** Handles a long message, which comes as a file. Resolves when the file can be deleted. */
export async function receiveFile(file: Blob, length: number): Promise<void> {
  const texts = new FollowingTexts(file.slice(length));
  receive(await file.slice(0, length).text(), texts.take);
  await texts.load();
}

function subscribe(event: string, callback: (payload: unknown) => void): () => void {
  const all = listeners.get(event) ?? new Set();
  listeners.set(event, all);
  // A new function for each subscription, so that the same callback can subscribe twice.
  const listener = (payload: unknown) => callback(payload);
  all.add(listener);
  return () => void all.delete(listener);
}

function operations(tree: BridgeTree): Record<string, unknown> {
  const members = Object.entries(tree).map(([name, member]) => {
    if (isRequest(member))
      return [name, (...args: unknown[]) => sendRequest(member.channel, args.slice(0, member.kinds.length))];
    if (isEvent(member))
      return [name, (callback: (payload: unknown) => void) => subscribe(member.event, callback)];
    return [name, operations(member)];
  });
  return Object.freeze(Object.fromEntries(members));
}

export const lorewick = (platform: Lorewick['platform']): Lorewick =>
  Object.freeze({ platform, phase: 'phase-10', ...operations(bridge) }) as unknown as Lorewick;
