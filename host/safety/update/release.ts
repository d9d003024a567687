import { verify } from 'node:crypto';
import { isReleaseVersion } from './installerAddress';

/** The description that the maker publishes beside an installer for Windows. */
export interface Release {
  version: string;
  /** The installer's size in bytes. */
  size: number;
  /** The installer's hash, in lower-case hexadecimal. */
  sha512: string;
  /** The Ed25519 signature of `signedText`, in base64. */
  signature: string;
}

export const releaseFile = 'windows.json';
export const installerName = (version: string): string => `The-Lorewick-${version}-windows-x64.exe`;

/** The text that the release script signs and the updater verifies. */
export const signedText = ({ version, size, sha512 }: Omit<Release, 'signature'>): Buffer =>
  Buffer.from(`The Lorewick for Windows\n${version}\n${size}\n${sha512}\n`);

/** Fails unless a release is signed with the maker's key. `key` is the public key, in base64 as in `UPDATE_KEY`. */
export function requireSigned(value: unknown, key: string): Release {
  const release = value as Release | null;
  const isRelease =
    isReleaseVersion(release?.version) &&
    Number.isSafeInteger(release.size) &&
    typeof release.sha512 === 'string' &&
    typeof release.signature === 'string';
  const publicKey = { key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' } as const;
  if (!isRelease || !verify(null, signedText(release), publicKey, Buffer.from(release.signature, 'base64')))
    throw new Error('The release is not signed by the maker.');
  return release;
}
