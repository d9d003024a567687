import type { SocialLinks } from '../../../shared/records/storyBible';
import type { Row } from '../engine';

/*
 * Parsers for column values, which older versions or other programs may have written. They never throw: a missing or
 * invalid value becomes the empty value of its type.
 */

export const asString = (value: unknown): string =>
  value === null || value === undefined ? '' : typeof value === 'string' ? value : String(value);

/** The column for a field: "projectId" is stored in "project_id". */
export const columnOf = (field: string): string =>
  field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

/** Returns a function that reads the given text fields of a row. The names of their columns are computed only once. */
export function textReader<Name extends string>(names: readonly Name[]): (row: Row) => Record<Name, string> {
  const columns = names.map((name) => [name, columnOf(name)] as const);
  return (row) => {
    const texts = {} as Record<Name, string>;
    for (const [name, column] of columns) texts[name] = asString(row[column]);
    return texts;
  };
}

export const nullableString = (value: unknown): string | null =>
  value === null || value === undefined ? null : asString(value);

export const asNumber = (value: unknown): number => {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
};

export const nullableNumber = (value: unknown): number | null =>
  value === null || value === undefined ? null : asNumber(value);

export const asFlag = (value: unknown): boolean => asNumber(value) === 1;

/** Parses JSON. Returns undefined if the value isn't valid JSON text. */
export function parseJson(value: unknown): unknown {
  if (typeof value !== 'string' || value === '') return undefined;
  try {
    return JSON.parse(value);
  } catch {
    return undefined;
  }
}

const isText = (value: unknown): value is string => typeof value === 'string';

export function parseStringArray(value: unknown): string[] {
  const parsed = parseJson(value);
  return Array.isArray(parsed) ? parsed.filter(isText) : [];
}

/** Like `parseStringArray`, for a value that may be a list already. */
export const parseJsonStringArray = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter(isText) : parseStringArray(value);

export function parseJsonRecord(value: unknown): Record<string, unknown> {
  const parsed = parseJson(value);
  return typeof parsed === 'object' && parsed !== null && !Array.isArray(parsed)
    ? (parsed as Record<string, unknown>)
    : {};
}

const SOCIAL_NETWORKS = ['twitter', 'instagram', 'facebook', 'goodreads', 'amazon'] as const;

export function parseAuthorSocialLinks(value: unknown): SocialLinks {
  const stored = parseJsonRecord(value);
  const links: SocialLinks = {};
  for (const network of SOCIAL_NETWORKS) {
    const link = stored[network];
    if (isText(link) && link.trim()) links[network] = link.trim();
  }
  return links;
}
