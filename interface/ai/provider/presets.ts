/** The services that an author can choose for the assistant, and what their addresses say about where text goes. */
import type { AIProviderRecord } from '../../../shared/records';

interface AIProviderPreset {
  id: string;
  /** Its name is the text `settings.apiPresets.<labelKey>`. */
  labelKey: string;
  baseUrl: string;
  defaultModel: string;
  requiresApiKey: boolean;
  /** Hosts, with their port where one belongs to them, in lower case. */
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

/** The preset that an address belongs to: by its beginning, else by its host or the domain above it. */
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

/** Where the selected writing goes, as the author is told. */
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
