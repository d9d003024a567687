import { verify } from 'node:crypto';
import { isReleaseVersion } from './installerAddress';

/** What the maker publishes beside an installer for Windows. */
export interface Release {
  version: string;
  /** Of the installer, in bytes. */
  size: number;
  /** Lower-case hexadecimal. */
  sha512: string;
  /** Ed25519, in base64, over `signedText`. */
  signature: string;
}

export const releaseFile = 'windows.json';
export const installerName = (version: string): string => `The-Lorewick-${version}-windows-x64.exe`;

/** Whoever packages signs this text, and whoever updates checks it. */
export const signedText = ({ version, size, sha512 }: Omit<Release, 'signature'>): Buffer =>
  Buffer.from(`The Lorewick for Windows\n${version}\n${size}\n${sha512}\n`);

/** `key` is the maker's public one, as `UPDATE_KEY` has it. */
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
