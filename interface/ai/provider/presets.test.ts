import { describe, expect, test } from 'vitest';
import type { AIProviderRecord } from '../../../shared/records';
import { extractHost, matchApiProviderPreset, resolveAIProviderDisclosure } from './presets';

test.each([
  ['https://api.openai.com/', 'openai'],
  ['HTTPS://API.OpenAI.com/v1', 'openai'],
  ['api.openai.com', 'openai'],
  ['https://eu.api.openai.com/v1', 'openai'],
  ['https://api.openai.com.elsewhere.example', 'custom'],
  ['https://notapi.openai.com', 'custom'],
  ['https://openrouter.ai/api/v1', 'openrouter'],
  ['http://localhost:1234/v1', 'lmstudio'],
  ['http://localhost:9999', 'custom'],
  ['https://llm.example', 'custom'],
  ['  ', 'custom'],
])('the address "%s" belongs to %s', (baseUrl, preset) =>
  expect(matchApiProviderPreset(baseUrl)).toBe(preset),
);

test('an address that is none still has a host', () =>
  expect(extractHost('http://[my server/v1')).toBe('[my server'));

describe('where the writing goes', () => {
  const provider = (providerType: 'local' | 'api', baseUrl: string) =>
    ({ providerType, baseUrl }) as AIProviderRecord;
  test.each<[string, AIProviderRecord | null, string, string]>([
    ['nothing known', null, 'custom', 'custom'],
    ['Ollama here', provider('local', '127.0.0.1:11434'), 'local', 'ollama'],
    ['Ollama here over IPv6', provider('local', 'http://[::1]:11434'), 'local', 'ollama'],
    ['Ollama on another computer', provider('local', 'http://studio.example:11434'), 'custom', 'ollama'],
    ['LM Studio here', provider('api', 'http://127.0.0.1:1234'), 'local', 'lmstudio'],
    ['LM Studio on another computer', provider('api', 'http://studio.example:1234'), 'custom', 'custom'],
    ['a known service', provider('api', 'https://api.mistral.ai'), 'cloud', 'mistral'],
    ['an unknown service', provider('api', 'https://llm.example'), 'custom', 'custom'],
  ])('%s', (_, record, kind, presetId) =>
    expect(resolveAIProviderDisclosure(record)).toMatchObject({ kind, presetId }),
  );
});
