import { randomUUID } from 'node:crypto';
import { DEFAULT_AI_PROVIDER, isSameAIServer } from '../../shared/ai/aiProvider';
import type { AIProviderRecord, AIProviderSaveInput } from '../../shared/records';
import { JsonFileStore } from '../database/jsonFileStore';

/** The operating system's safe place for short texts. */
export interface KeyProtection {
  available(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
}

const ENCRYPTED_PREFIX = 'enc:';

/** As stored: `apiKeyRef` is the protected key, or the readable one that an earlier version left. */
type StoredProvider = Omit<AIProviderRecord, 'hasApiKey'>;

const textOr = (value: unknown, otherwise: string): string =>
  (typeof value === 'string' && value.trim()) || otherwise;

function normalize(stored: unknown): StoredProvider {
  const values = (typeof stored === 'object' && stored !== null ? stored : {}) as Record<string, unknown>;
  const now = new Date().toISOString();
  return {
    id: textOr(values.id, randomUUID()),
    name: textOr(values.name, DEFAULT_AI_PROVIDER.name),
    providerType: values.providerType === 'api' ? 'api' : 'local',
    baseUrl: textOr(values.baseUrl, DEFAULT_AI_PROVIDER.baseUrl),
    model: textOr(values.model, DEFAULT_AI_PROVIDER.model),
    apiKeyRef: typeof values.apiKeyRef === 'string' ? values.apiKeyRef : null,
    isDefault: true,
    createdAt: textOr(values.createdAt, now),
    updatedAt: textOr(values.updatedAt, now),
  };
}

const store = new JsonFileStore('AI provider', normalize);
let protection: KeyProtection | null = null;
/** A key that could not be protected is never written: it works until the application ends. */
let keyInMemory: string | null = null;

export function initAIProviderStore(userDataPath: string, secrets: KeyProtection): void {
  store.init(userDataPath, 'ai-provider.json');
  protection = secrets;
}

export const hasAIProviderFile = (): boolean => store.exists;

/** The provider as everything outside the host sees it: without its key. */
export function getAIProviderWithoutKey(): AIProviderRecord {
  const provider = store.state;
  return {
    ...provider,
    apiKeyRef: null,
    hasApiKey: Boolean(provider.apiKeyRef || keyInMemory),
    // One that was taken over comes back with the next start, as long as there is no file.
    isApiKeyTemporary: keyInMemory !== null && store.exists,
  };
}

/** The provider with its readable key in `apiKeyRef`, for the clients that call it and for nobody else. */
export async function getAppAIProvider(): Promise<AIProviderRecord> {
  const provider = store.state;
  const otherKey = keyInMemory; // before anything waits: the next provider's key belongs to another service
  return { ...provider, apiKeyRef: (await decryptApiKey(provider.apiKeyRef)) ?? otherKey };
}

let lastSave: Promise<unknown> = Promise.resolve();

/** Protecting a key takes a moment; saves wait for each other, so that the last one asked for is the one that stays. */
export function saveAppAIProvider(input: AIProviderSaveInput): Promise<AIProviderRecord> {
  const saved = lastSave.then(() => save(input));
  lastSave = saved.catch(() => {});
  return saved;
}

async function save(input: AIProviderSaveInput): Promise<AIProviderRecord> {
  const baseUrl = textOr(input.baseUrl, DEFAULT_AI_PROVIDER.baseUrl);
  const key = await keyAfter(input, baseUrl);
  const current = store.state;
  store.write({
    ...current,
    id: textOr(input.id, current.id),
    providerType: input.providerType === 'api' ? 'api' : 'local',
    baseUrl,
    model: textOr(input.model, DEFAULT_AI_PROVIDER.model),
    apiKeyRef: key.stored,
    updatedAt: new Date().toISOString(),
  });
  keyInMemory = key.inMemory;
  return getAIProviderWithoutKey();
}

interface Key {
  stored: string | null;
  inMemory: string | null;
}

const noKey: Key = { stored: null, inMemory: null };

async function keyAfter({ providerType, apiKey }: AIProviderSaveInput, baseUrl: string): Promise<Key> {
  if (providerType !== 'api') return noKey;
  if (typeof apiKey === 'string') return protect(apiKey);
  const { apiKeyRef, baseUrl: oldBaseUrl } = store.state;
  // A kept key belongs to its service: another one would otherwise be sent it with the next request.
  if (!isSameAIServer(oldBaseUrl, baseUrl)) return noKey;
  return apiKeyRef?.startsWith(ENCRYPTED_PREFIX)
    ? { stored: apiKeyRef, inMemory: null }
    : protect(apiKeyRef || keyInMemory);
}

async function protect(key: string | null): Promise<Key> {
  if (!key?.trim()) return noKey;
  const stored = await encryptApiKey(key);
  return { stored, inMemory: stored ? null : key };
}

/** Null when the system has no safe place for it. */
async function encryptApiKey(key: string): Promise<string | null> {
  if (!(await protection?.available())) return null;
  const bytes = await protection?.encrypt(key);
  return bytes ? ENCRYPTED_PREFIX + bytes.toString('base64') : null;
}

async function decryptApiKey(stored: string | null): Promise<string | null> {
  if (!stored?.startsWith(ENCRYPTED_PREFIX)) return stored || null;
  if (!protection || !(await protection.available())) {
    throw new Error('Stored API key is encrypted but OS secure storage is unavailable.');
  }
  return protection.decrypt(Buffer.from(stored.slice(ENCRYPTED_PREFIX.length), 'base64')).catch((cause) => {
    throw new Error('The stored API key can no longer be read. Type it again.', { cause });
  });
}

export function ensureAIProviderStoreSeeded(): void {
  // A file without the key of an adopted provider would end its adoption for good.
  if (!store.exists && !keyInMemory) store.write(normalize(undefined));
}

/** Takes over what an earlier version kept in a workspace; at each start anew while its key cannot be protected. */
export async function adoptAIProvider(found: Record<string, unknown>): Promise<void> {
  const provider = normalize(found);
  const isProtected = provider.apiKeyRef?.startsWith(ENCRYPTED_PREFIX);
  const key = isProtected
    ? { stored: provider.apiKeyRef, inMemory: null }
    : await protect(provider.apiKeyRef);
  const adopted = { ...provider, apiKeyRef: key.stored };
  if (key.inMemory) store.hold(adopted);
  else store.write(adopted);
  keyInMemory = key.inMemory;
}
