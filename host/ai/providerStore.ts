import { randomUUID } from 'node:crypto';
import { DEFAULT_AI_PROVIDER, isSameAIServer } from '../../shared/ai/aiProvider';
import type { AIProviderRecord, AIProviderSaveInput } from '../../shared/records';
import { JsonFileStore } from '../database/jsonFileStore';

/** The operating system's secure storage, by which API keys are encrypted. */
export interface KeyProtection {
  available(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
}

const ENCRYPTED_PREFIX = 'enc:';

/** The provider in its settings file. `apiKeyRef` is the encrypted API key, or a plain one from an earlier version. */
interface StoredProvider extends Omit<AIProviderRecord, 'hasApiKey'> {
  /** The workspace in which an earlier version stored the API key. Null once the key is encrypted here, or replaced. */
  keyFolder: string | null;
}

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
    keyFolder: textOr(values.keyFolder, '') || null,
  };
}

const store = new JsonFileStore('AI provider', normalize);
let protection: KeyProtection | null = null;
/** An API key that could not be encrypted and is not written to disk. A restart loses it, unless `keyFolder` has it. */
let keyInMemory: string | null = null;

export function initAIProviderStore(userDataPath: string, secrets: KeyProtection): void {
  store.init(userDataPath, 'ai-provider.json');
  protection = secrets;
  keyInMemory = null;
}

export const hasAIProviderFile = (): boolean => store.exists;

/** The provider without its API key, for everything outside the host. */
export function getAIProviderWithoutKey(): AIProviderRecord {
  const { keyFolder, ...provider } = store.state;
  return {
    ...provider,
    apiKeyRef: null,
    hasApiKey: Boolean(provider.apiKeyRef || keyInMemory),
    isApiKeyTemporary: keyInMemory !== null && !keyFolder,
  };
}

/** The provider with its decrypted API key in `apiKeyRef`, for requests to its server. */
export async function getAppAIProvider(): Promise<AIProviderRecord> {
  const { keyFolder: _, ...provider } = store.state;
  const otherKey = keyInMemory; // read before the `await`: a save meanwhile may replace `keyInMemory`
  return { ...provider, apiKeyRef: (await decryptApiKey(provider.apiKeyRef)) ?? otherKey };
}

let lastSave: Promise<unknown> = Promise.resolve();

/** Saves the provider. Encrypting a key takes a moment, so saves run one after another, and the last one wins. */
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
    keyFolder: key.inMemory && key.inMemory === keyInMemory ? current.keyFolder : null,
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
  // Drop the key if the server has changed. Otherwise the next request would send it to another service.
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

/** Returns null if the system has no secure storage. */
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
  if (!store.exists) store.write(normalize(undefined));
}

/** Takes over the provider that an earlier version stored in the workspace `folder`. */
export async function adoptAIProvider(legacy: Record<string, unknown>, folder: string): Promise<void> {
  const provider = normalize(legacy);
  await writeWithKey(provider, provider.apiKeyRef, folder);
}

/** The workspace of an earlier version from which each start reads the API key, because it could not be encrypted. */
export const folderOfAdoptedKey = (): string | null => store.state.keyFolder;

/** Takes over the API key that was read from `folderOfAdoptedKey`, unless it belongs to another server. */
export async function adoptKeyAgain(legacy: { baseUrl: string; apiKey: string | null }): Promise<void> {
  const { state } = store;
  if (isSameAIServer(legacy.baseUrl, state.baseUrl))
    await writeWithKey(state, legacy.apiKey, state.keyFolder);
}

async function writeWithKey(provider: StoredProvider, apiKey: string | null, folder: string | null) {
  const isProtected = apiKey?.startsWith(ENCRYPTED_PREFIX);
  const key = isProtected ? { stored: apiKey, inMemory: null } : await protect(apiKey);
  store.write({ ...provider, apiKeyRef: key.stored, keyFolder: key.inMemory && folder });
  keyInMemory = key.inMemory;
}
