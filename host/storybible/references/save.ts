import { sanitizeReferenceHtml } from '../../../shared/library/referenceHtml';
import {
  normalizeReferenceSearch,
  referenceDisplayTitle,
  referencePlainText,
} from '../../../shared/library/referenceText';
import type { ReferenceEntryRecord, ReferenceSaveInput } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import type { Database } from '../../database/engine';
import { isReferenceType } from './list';

const LONGEST_CONTENT = 65_536;
const LONGEST = { title: 1024, source: 1024, attribution: 1024, context: 8192 } as const;

/** The stored fields of a reference entry, without its id and timestamps. */
type ReferenceContent = Omit<ReferenceEntryRecord, 'id' | 'createdAt' | 'updatedAt'>;

const isFilled = (text: unknown): text is string =>
  typeof text === 'string' && text.trim() !== '' && text.length <= LONGEST_CONTENT;

/** Validates an entry as far as possible without the database, and sanitizes its HTML. */
export function readReferenceInput(input: ReferenceSaveInput): ReferenceContent {
  const { id, type, content, contentFormat = 'plain', title, source, attribution, context } = input;
  const require = (isRight: boolean, what: string) => {
    if (!isRight) throw new Error(`Invalid Reference ${what}.`);
  };
  require(id === undefined || (typeof id === 'string' && id !== ''), 'ID');
  require(isFilled(content), 'content');
  require(contentFormat === 'plain' || contentFormat === 'html', 'content format');
  const stored = contentFormat === 'html' ? sanitizeReferenceHtml(content, true) : content;
  require(isFilled(stored) && referencePlainText(stored, contentFormat).trim() !== '', 'content');
  require(isReferenceType(type), 'type');
  const details = { title, source, attribution, context };
  require(Object.entries(LONGEST).every(([name, longest]) => {
    const text: unknown = details[name as keyof typeof details];
    return typeof text === 'string' && text.length <= longest;
  }), 'metadata');
  const { favorite, bookIds } = input;
  const areTexts = Array.isArray(bookIds) && bookIds.every((book) => typeof book === 'string');
  require(typeof favorite === 'boolean' && areTexts, 'associations');
  return { type, content: stored, contentFormat, ...details, favorite, bookIds: [...new Set(bookIds)] };
}

/** The columns for searching and sorting entries. They are derived from the text, so they must be written with it. */
export const derivedReferenceColumns = (
  entry: Pick<ReferenceContent, 'content' | 'contentFormat' | 'title' | 'source' | 'attribution' | 'context'>,
) => ({
  searchText: foldText(
    [
      referencePlainText(entry.content, entry.contentFormat),
      entry.title,
      entry.source,
      entry.attribution,
      entry.context,
    ].join('\n'),
  ),
  displaySort: normalizeReferenceSearch(referenceDisplayTitle(entry)),
});

export function writeReference(db: Database, id: string, entry: ReferenceContent): void {
  const { searchText, displaySort } = derivedReferenceColumns(entry);
  db.run(
    `INSERT INTO reference_entries (id, type, content, content_format, title, source, attribution, context,
       favorite, search_text, display_sort, created_at, updated_at)
     VALUES (:id, :type, :content, :format, :title, :source, :attribution, :context,
       :favorite, :searchText, :displaySort, :now, :now)
     ON CONFLICT (id) DO UPDATE SET type = excluded.type, content = excluded.content,
       content_format = excluded.content_format, title = excluded.title, source = excluded.source,
       attribution = excluded.attribution, context = excluded.context, favorite = excluded.favorite,
       search_text = excluded.search_text, display_sort = excluded.display_sort,
       updated_at = excluded.updated_at`,
    {
      ':id': id,
      ':type': entry.type,
      ':content': entry.content,
      ':format': entry.contentFormat,
      ':title': entry.title,
      ':source': entry.source,
      ':attribution': entry.attribution,
      ':context': entry.context,
      ':favorite': entry.favorite ? 1 : 0,
      ':searchText': searchText,
      ':displaySort': displaySort,
      ':now': new Date().toISOString(),
    },
  );
  db.run('DELETE FROM reference_books WHERE reference_id = :id', { ':id': id });
  for (const book of entry.bookIds) {
    db.run('INSERT INTO reference_books (reference_id, manuscript_id) VALUES (:id, :book)', {
      ':id': id,
      ':book': book,
    });
  }
}
