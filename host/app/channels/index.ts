import { bridge, discoveryDiagnostics, type Handlers } from '../../../shared/bridge';
import type { ArgumentKind, BridgeTree } from '../../../shared/bridge/define';
import { isPlainRecord, isRequest } from '../../../shared/bridge/wire';
import { appState } from '../appState';
import { ai, aiMemory, style } from './ai';
import { analytics, app, find } from './application';
import { activity, comments, documents } from './documents';
import { bookExport } from './export';
import { references, tags } from './library';
import { graph, media } from './media';
import { recovery } from './recovery';
import type { Sender } from './sender';
import * as storyBible from './storyBible';
import { plugins, project, search, workspace } from './workspace';

const handlers: Handlers<Sender> = {
  find,
  analytics,
  workspace,
  app,
  recovery,
  search,
  documents,
  activity,
  style,
  ...storyBible,
  tags,
  references,
  comments,
  graph,
  media,
  project,
  plugins,
  export: bookExport,
  ai,
  aiMemory,
};

type Handler = (this: Sender, ...args: unknown[]) => unknown;

interface Channel {
  kinds: readonly ArgumentKind[];
  handler: Handler;
}

function channelsOf(tree: BridgeTree, handlersOfTree: Record<string, unknown>): [string, Channel][] {
  return Object.entries(tree).flatMap(([name, member]): [string, Channel][] => {
    const handler = handlersOfTree[name];
    if (isRequest(member)) return [[member.channel, { kinds: member.kinds, handler: handler as Handler }]];
    return 'event' in member ? [] : channelsOf(member as BridgeTree, handler as Record<string, unknown>);
  });
}

const channels = new Map<string, Channel>([
  ...channelsOf(bridge, handlers),
  [discoveryDiagnostics.channel, { kinds: [], handler: () => appState.discoveryDiagnostics }],
]);

function isOfKind(kind: ArgumentKind, value: unknown): boolean {
  if (kind === 'any') return true;
  if (kind === 'text') return typeof value === 'string';
  if (!isPlainRecord(value)) return false;
  return kind === 'record' || kind.every((name) => typeof value[name] === 'string');
}

/** Handles a request of the interface. It only checks the kinds of the arguments; the handlers check the rest. */
export async function handleRequest(name: string, args: unknown[], sender: Sender): Promise<unknown> {
  const channel = channels.get(name);
  if (!channel) throw new Error('Unknown request.');
  const declared = args.slice(0, channel.kinds.length);
  if (!channel.kinds.every((kind, index) => isOfKind(kind, declared[index])))
    throw new Error('Invalid request.');
  try {
    return await channel.handler.apply(sender, declared);
  } catch (error) {
    if (error instanceof TypeError) console.error(`${name}:`, error); // probably a bug in the handler
    throw error;
  }
}
