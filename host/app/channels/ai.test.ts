import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { initAIProviderStore } from '../../ai/providerStore';
import { type ModelServer, startModelServer } from '../../ai/testModelServer';
import type { LorewickDatabase } from '../../database/lorewickDatabase';
import { initPluginToolsStore, setAppToolPluginIds } from '../pluginTools';
import { session } from '../session';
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
  session.database = { getEnabledPluginIds: () => [] } as unknown as LorewickDatabase;
  const answers = {
    '/v1/models': { data: [{ id: 'big' }] },
    '/v1/chat/completions': { choices: [{ message: { content: 'Yes.' } }] },
  };
  servers = [await startModelServer({ ...answers }), await startModelServer({ ...answers })];
});
afterEach(() => {
  for (const server of servers) server.close();
  session.database = null;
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
