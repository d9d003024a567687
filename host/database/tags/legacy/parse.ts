import { normalizeTagName } from '../../../../shared/library/tagNames';

/** The separators between the tags in a column. "array" is a list of tags that an earlier upgrade has left over. */
export type LegacyTagFormat = 'comma' | 'comma-newline' | 'array';

export interface LegacyTagToken {
  /** The tag as the author typed it. */
  authored: string;
  name: string;
  normalizedName?: string;
  status: 'VALID' | 'SKIP' | 'INVALID_EMPTY' | 'CONFLICT';
  reason?: 'absent' | 'invalid-format' | 'non-text-value' | 'invalid-canonical-name';
}

const SEPARATORS = { comma: ',', 'comma-newline': /[,\n]/ };
const NOTHING = { authored: '', name: '' };

export function parseLegacyTags(value: unknown, format: LegacyTagFormat): LegacyTagToken[] {
  if (value === null || value === undefined) return [{ ...NOTHING, status: 'SKIP', reason: 'absent' }];
  const pieces = split(value, format);
  if (!pieces) return [{ ...NOTHING, status: 'CONFLICT', reason: 'invalid-format' }];
  return pieces.length ? pieces.map(readPiece) : [{ ...NOTHING, status: 'INVALID_EMPTY' }];
}

function split(value: unknown, format: LegacyTagFormat): unknown[] | null {
  if (format === 'array') return Array.isArray(value) ? value : null;
  return typeof value === 'string' ? value.split(SEPARATORS[format]) : null;
}

function readPiece(authored: unknown): LegacyTagToken {
  if (typeof authored !== 'string') return { ...NOTHING, status: 'CONFLICT', reason: 'non-text-value' };
  const name = authored.trim();
  if (!name) return { authored, name, status: 'INVALID_EMPTY' };
  try {
    return { authored, name, normalizedName: normalizeTagName(name).normalizedName, status: 'VALID' };
  } catch {
    return { authored, name, status: 'CONFLICT', reason: 'invalid-canonical-name' };
  }
}

/** Splits the free-text tags of a note. Notes still have them, beside the tags of all records. */
export const parseNoteTags = (value: string | null | undefined): string[] =>
  (value ?? '')
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean);
