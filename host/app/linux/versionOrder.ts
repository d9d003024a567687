import { unsafe } from './installError';

const NUMBER = '(?:0|[1-9]\\d*)';
const PRERELEASE = `(?:${NUMBER}|\\d*[A-Za-z-][0-9A-Za-z-]*)`;
const VERSION = new RegExp(
  `^(${NUMBER})\\.(${NUMBER})\\.(${NUMBER})(?:-(${PRERELEASE}(?:\\.${PRERELEASE})*))?(?:\\+[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*)?$`,
);

interface Version {
  numbers: number[];
  /** The parts after the "-", as in "1.0.0-beta.2"; empty for a release. */
  prerelease: string[];
}

function parse(text: string): Version {
  const match = VERSION.exec(text);
  const numbers = match?.slice(1, 4).map(Number) ?? [];
  if (!match || !numbers.every(Number.isSafeInteger)) throw unsafe('VERSION_INVALID');
  return { numbers, prerelease: match[4]?.split('.') ?? [] };
}

const order = <T>(left: T, right: T): number => (left < right ? -1 : left > right ? 1 : 0);
const isNumeric = (identifier: string) => /^\d+$/.test(identifier);

function compareIdentifiers(left: string, right: string): number {
  const areNumbers = isNumeric(left) && isNumeric(right);
  if (areNumbers) return order(left.length, right.length) || order(left, right);
  return order(isNumeric(right), isNumeric(left)) || order(left, right);
}

/** Negative when `left` is the older version, by Semantic Versioning 2.0.0. Throws if a text isn't a version. */
export function compareInstallVersions(left: string, right: string): number {
  const [ours, theirs] = [parse(left), parse(right)];
  for (const [index, number] of ours.numbers.entries()) {
    const difference = order(number, theirs.numbers[index] ?? 0);
    if (difference !== 0) return difference;
  }
  if (ours.prerelease.length === 0) return theirs.prerelease.length === 0 ? 0 : 1;
  if (theirs.prerelease.length === 0) return -1;
  for (const [index, identifier] of ours.prerelease.entries()) {
    const other = theirs.prerelease[index];
    if (other === undefined) return 1;
    const difference = compareIdentifiers(identifier, other);
    if (difference !== 0) return difference;
  }
  return order(ours.prerelease.length, theirs.prerelease.length);
}

export const requireVersion = (version: string): void => void parse(version);
