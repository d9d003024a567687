import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { Secrets } from './port';

const cipher = 'aes-256-gcm';
const ivLength = 12;
const tagLength = 16;

/** Encrypts texts with one random key. Only this key is stored in the system's keyring, not the texts. */
export function keyringSecrets(): Secrets {
  let key: Promise<Buffer> | null = null;

  async function readOrCreateKey(): Promise<Buffer> {
    const { AsyncEntry } = await import('@napi-rs/keyring'); // loaded only when a secret is asked for
    // Without this option, Linux may use the kernel's keyring, which is empty after a restart of the computer.
    const entry = new AsyncEntry('The Lorewick', 'encryption key', { linux: { store: 'secret-service' } });
    const saved = await entry.getPassword();
    if (saved) return Buffer.from(saved, 'base64');
    const created = randomBytes(32);
    await entry.setPassword(created.toString('base64'));
    return created;
  }

  /** Caches the key. After a failure, as with a locked keyring, the next call reads it again. */
  function currentKey(): Promise<Buffer> {
    key ??= readOrCreateKey().catch((error) => {
      key = null;
      throw error;
    });
    return key;
  }

  return {
    // Without a keyring, reading a key finds none, and only writing fails. So this writes one if there is none yet.
    available: () =>
      currentKey().then(
        () => true,
        () => false,
      ),
    async encrypt(text) {
      const iv = randomBytes(ivLength);
      const encryption = createCipheriv(cipher, await currentKey(), iv);
      const body = Buffer.concat([encryption.update(text, 'utf8'), encryption.final()]);
      return Buffer.concat([iv, encryption.getAuthTag(), body]);
    },
    async decrypt(bytes) {
      const decryption = createDecipheriv(cipher, await currentKey(), bytes.subarray(0, ivLength));
      decryption.setAuthTag(bytes.subarray(ivLength, ivLength + tagLength));
      const body = bytes.subarray(ivLength + tagLength);
      return Buffer.concat([decryption.update(body), decryption.final()]).toString('utf8');
    },
  };
}
