import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { initAIProviderStore } from '../../ai/providerStore';
import { type ModelServer, startModelServer } from '../../ai/testModelServer';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { appState } from '../appState';
import { initPluginToolsStore, setAppToolPluginIds } from '../pluginTools';
import { ai } from './ai';
import type { Sender } from './sender';

let folder: string;
let servers: ModelServer[];
const sender = {} as Sender;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'lorewick-ai-'));
  const keyring = {
    available: async () => true,
    encrypt: async (text: string) => Buffer.from(text),
    decrypt: async (bytes: Buffer) => bytes.toString(),
  };
  initAIProviderStore(folder, keyring);
  initPluginToolsStore(folder);
  appState.database = { getEnabledPluginIds: () => [] } as unknown as LorewickDatabase;
  const answers = {
    '/v1/models': { data: [{ id: 'big' }] },
    '/v1/chat/completions': { choices: [{ message: { content: 'Yes.' } }] },
  };
  servers = [await startModelServer({ ...answers }), await startModelServer({ ...answers })];
});
afterEach(() => {
  for (const server of servers) server.close();
  appState.database = null;
  rmSync(folder, { recursive: true });
});

const sentKeys = () => servers.map(({ received }) => received.map(({ headers }) => headers.authorization));
const service = (at: number, apiKey: string | null) =>
  ({ providerType: 'api', baseUrl: servers[at]?.address ?? '', model: 'big', apiKey }) as const;

test('a key is sent to the service it was saved for, and to no other', async () => {
  const saved = await ai.testProvider.call(sender, service(0, 'sk-1'));
  expect(saved).toMatchObject({ ok: true, provider: { apiKeyRef: null, hasApiKey: true } });
  await ai.testProvider.call(sender, service(0, null));
  const moved = await ai.testProvider.call(sender, service(1, null));
  expect(moved).toMatchObject({ ok: true, provider: { hasApiKey: false } });
  expect(sentKeys()).toEqual([['Bearer sk-1', 'Bearer sk-1'], [undefined]]);
});

test('a prompt goes out only while assistance is switched on, and its answer comes without the key', async () => {
  await ai.saveProvider.call(sender, service(0, 'sk-1'));
  setAppToolPluginIds(['grammar-check']);
  const ask = async () => ai.generateText.call(sender, { prompt: 'Is it high tide?' });
  await expect(ask()).rejects.toThrow('Enable Local AI or AI Manuscript Analysis');
  expect(servers[0]?.received).toEqual([]);
  setAppToolPluginIds(['ollama-assistant']);
  const answer = await ask();
  expect(answer).toMatchObject({ text: 'Yes.', provider: { apiKeyRef: null, hasApiKey: true } });
  expect([JSON.stringify(answer).includes('sk-1'), ...sentKeys()]).toEqual([false, ['Bearer sk-1'], []]);
});

test('suggestions on a book come from the same service, while manuscript analysis is switched on', async () => {
  await ai.saveProvider.call(sender, service(0, 'sk-1'));
  const place = { projectId: 'p', manuscriptId: 'book' };
  const book = { id: 'book', projectId: 'p', parentId: null, type: 'manuscript', title: 'Salt' };
  const chapter = {
    ...book,
    id: 'ebb',
    parentId: 'book',
    type: 'chapter',
    title: 'Ebb',
    content: '<p>Tide</p>',
  };
  appState.database = {
    getEnabledPluginIds: () => [],
    listItems: () => [],
    getWorkspaceSnapshot: async () => ({ documents: [book, chapter] }),
  } as unknown as LorewickDatabase;
  const ask = async () => ai.analyzeManuscript.call(sender, place);
  setAppToolPluginIds(['ollama-assistant']);
  await expect(ask()).rejects.toThrow('Enable AI Manuscript Analysis in Plugins to use this feature.');
  setAppToolPluginIds(['manuscript-analysis']);
  await expect(ask()).rejects.toThrow('could not be parsed as JSON');
  const content = 'Here: [{"title": "Slow", "type": "pacing", "chapterIndex": 0}]';
  Object.assign(servers[0]?.answers ?? {}, {
    '/v1/chat/completions': { choices: [{ message: { content } }] },
  });
  expect(await ask()).toMatchObject({
    ...{ manuscriptTitle: 'Salt', chapterCount: 1 },
    suggestions: [{ title: 'Slow', type: 'pacing', severity: 'suggestion', chapterId: 'ebb' }],
  });
  expect(servers[0]?.received.at(-1)?.body.messages[0].content).toContain('--- 1. Ebb');
});
