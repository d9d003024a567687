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
interface StoredProvider extends Omit<AIProviderRecord, 'hasApiKey'> {
  /** The workspace of an earlier version that holds the key, as long as the system has no safe place for it. */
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
/** A key that could not be protected is never written: it works until the application ends. */
let keyInMemory: string | null = null;

export function initAIProviderStore(userDataPath: string, secrets: KeyProtection): void {
  store.init(userDataPath, 'ai-provider.json');
  protection = secrets;
  keyInMemory = null;
}

export const hasAIProviderFile = (): boolean => store.exists;

/** The provider as everything outside the host sees it: without its key. */
export function getAIProviderWithoutKey(): AIProviderRecord {
  const { keyFolder, ...provider } = store.state;
  return {
    ...provider,
    apiKeyRef: null,
    hasApiKey: Boolean(provider.apiKeyRef || keyInMemory),
    isApiKeyTemporary: keyInMemory !== null && !keyFolder,
  };
}

/** The provider with its readable key in `apiKeyRef`, for the clients that call it and for nobody else. */
export async function getAppAIProvider(): Promise<AIProviderRecord> {
  const { keyFolder: _, ...provider } = store.state;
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
  if (!store.exists) store.write(normalize(undefined));
}

/** Takes over what an earlier version kept in the workspace of that folder. */
export async function adoptAIProvider(found: Record<string, unknown>, folder: string): Promise<void> {
  const provider = normalize(found);
  await writeWithKey(provider, provider.apiKeyRef, folder);
}

/** Where the key of an adopted provider waits for a safe place. */
export const folderOfAdoptedKey = (): string | null => store.state.keyFolder;

/** Takes from that folder the key, and nothing else: its file may have changed hands since. */
export async function adoptKeyAgain(found: { baseUrl: string; apiKey: string | null }): Promise<void> {
  const { state } = store;
  if (isSameAIServer(found.baseUrl, state.baseUrl)) await writeWithKey(state, found.apiKey, state.keyFolder);
}

async function writeWithKey(provider: StoredProvider, apiKey: string | null, folder: string | null) {
  const isProtected = apiKey?.startsWith(ENCRYPTED_PREFIX);
  const key = isProtected ? { stored: apiKey, inMemory: null } : await protect(apiKey);
  store.write({ ...provider, apiKeyRef: key.stored, keyFolder: key.inMemory && folder });
  keyInMemory = key.inMemory;
}
