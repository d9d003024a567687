/** The AI services to choose from. A provider's address says which one it is, and whether it runs on this computer. */
import type { AIProviderRecord } from '../../../shared/records';

interface AIProviderPreset {
  id: string;
  /** The translation key of the service's name is `settings.apiPresets.<labelKey>`. */
  labelKey: string;
  baseUrl: string;
  defaultModel: string;
  requiresApiKey: boolean;
  /** The hosts of the service in lower case, with the port if it has a port of its own. */
  matchHosts: readonly string[];
}

const service = (id: string, baseUrl: string, defaultModel: string): AIProviderPreset => ({
  id,
  labelKey: id,
  baseUrl,
  defaultModel,
  requiresApiKey: true,
  matchHosts: [new URL(baseUrl).host],
});

const CUSTOM: AIProviderPreset = {
  id: 'custom',
  labelKey: 'custom',
  baseUrl: '',
  defaultModel: '',
  requiresApiKey: true,
  matchHosts: [],
};

const KNOWN_PRESETS: readonly AIProviderPreset[] = [
  service('deepseek', 'https://api.deepseek.com', 'deepseek-chat'),
  service('openai', 'https://api.openai.com', 'gpt-4o-mini'),
  service('openrouter', 'https://openrouter.ai/api', 'openai/gpt-4o-mini'),
  service('groq', 'https://api.groq.com/openai', 'llama-3.3-70b-versatile'),
  service('mistral', 'https://api.mistral.ai', 'mistral-small-latest'),
  {
    id: 'lmstudio',
    labelKey: 'lmstudio',
    baseUrl: 'http://127.0.0.1:1234',
    defaultModel: 'local-model',
    requiresApiKey: false,
    matchHosts: ['localhost:1234', '127.0.0.1:1234'],
  },
];

export const API_PROVIDER_PRESETS: readonly AIProviderPreset[] = [...KNOWN_PRESETS, CUSTOM];

export const getApiProviderPreset = (id: string): AIProviderPreset =>
  KNOWN_PRESETS.find((preset) => preset.id === id) ?? CUSTOM;

const normalizeProviderBaseUrl = (baseUrl: string): string =>
  baseUrl
    .trim()
    .replace(/(?<!\/)\/+$/, '')
    .toLowerCase();

const withScheme = (address: string, scheme: string): string =>
  /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `${scheme}://${address}`;

export function extractHost(baseUrl: string): string {
  const address = normalizeProviderBaseUrl(baseUrl);
  const url = withScheme(address, 'https');
  if (URL.canParse(url)) return new URL(url).host.toLowerCase();
  return address.replace(/^https?:\/\//, '').split('/')[0] ?? '';
}

/** Returns the id of the preset for an address: matched by the start of the URL, else by host or parent domain. */
export function matchApiProviderPreset(baseUrl: string): string {
  const address = normalizeProviderBaseUrl(baseUrl);
  if (!address) return CUSTOM.id;
  const host = extractHost(address);
  const found =
    KNOWN_PRESETS.find((preset) =>
      `${address}/`.startsWith(`${normalizeProviderBaseUrl(preset.baseUrl)}/`),
    ) ??
    KNOWN_PRESETS.find((preset) =>
      preset.matchHosts.some((known) => host === known || host.endsWith(`.${known}`)),
    );
  return (found ?? CUSTOM).id;
}

const OWN_COMPUTER: readonly string[] = ['localhost', '127.0.0.1', '0.0.0.0', '::1', '[::1]'];

function isLocalAIEndpoint(baseUrl: string): boolean {
  const url = withScheme(baseUrl.trim(), 'http');
  return URL.canParse(url) && OWN_COMPUTER.includes(new URL(url).hostname.toLowerCase());
}

/** For the notice that tells the author where his text is sent. */
interface AIProviderDisclosure {
  kind: 'local' | 'cloud' | 'custom';
  presetId: string;
  isLocalEndpoint: boolean;
}

export function resolveAIProviderDisclosure(provider: AIProviderRecord | null): AIProviderDisclosure {
  if (!provider) return { kind: 'custom', presetId: CUSTOM.id, isLocalEndpoint: false };
  const isLocalEndpoint = isLocalAIEndpoint(provider.baseUrl);
  if (provider.providerType === 'local')
    return { kind: isLocalEndpoint ? 'local' : 'custom', presetId: 'ollama', isLocalEndpoint };
  const presetId = matchApiProviderPreset(provider.baseUrl);
  const isCloud = presetId !== CUSTOM.id && presetId !== 'lmstudio';
  return { kind: isLocalEndpoint ? 'local' : isCloud ? 'cloud' : 'custom', presetId, isLocalEndpoint };
}
