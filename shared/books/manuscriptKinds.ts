/** The built-in kinds of books. */
export const MANUSCRIPT_KINDS = [
  { id: 'novel', label: 'Novel', description: 'Long-form fiction' },
  { id: 'series', label: 'Series', description: 'Multi-volume fiction' },
  { id: 'kids', label: 'Kids', description: "Children's stories" },
  { id: 'guidebook', label: 'Guidebook', description: 'How-to and educational ebooks' },
  { id: 'short-fiction', label: 'Short fiction', description: 'Novellas and short stories' },
  { id: 'memoir', label: 'Memoir', description: 'Personal and author-focused writing' },
] as const;

/**
 * Marks the kinds that users of the code can name freely; the rest of the value isn't checked
 * beyond being there.
 */
export const CUSTOM_MANUSCRIPT_KIND_PREFIX = 'custom:';
/** The kind of a manuscript that is a newsletter instead of a book. */
export const NEWSLETTER_MANUSCRIPT_KIND = 'newsletter';
const ARTICLE_KIND_BLOG = 'blog';
export const ARTICLE_KIND_NEWSLETTER = 'newsletter';

/**
 * Derived from the list above, so a new entry there extends this type and the check at run time
 * together.
 */
export type BuiltInBookManuscriptKind = (typeof MANUSCRIPT_KINDS)[number]['id'];
/**
 * The type also admits the bare prefix, which `isCustomManuscriptKindId` rejects at run time.
 */
export type CustomManuscriptKind = `${typeof CUSTOM_MANUSCRIPT_KIND_PREFIX}${string}`;
export type ManuscriptKind =
  BuiltInBookManuscriptKind | typeof NEWSLETTER_MANUSCRIPT_KIND | CustomManuscriptKind;
export type ArticleKind = typeof ARTICLE_KIND_BLOG | typeof ARTICLE_KIND_NEWSLETTER;

/**
 * "custom:x" has 8 characters against the prefix's 7 and passes; "custom:" has exactly 7 and
 * doesn't.
 */
export const isCustomManuscriptKindId = (value: string): value is CustomManuscriptKind =>
  value.startsWith(CUSTOM_MANUSCRIPT_KIND_PREFIX) && value.length > CUSTOM_MANUSCRIPT_KIND_PREFIX.length;

/**
 * Takes any value, since strict comparison with each id can't throw. "newsletter" isn't in the
 * list and gives false.
 */
export const isBuiltInBookManuscriptKind = (value: unknown): value is BuiltInBookManuscriptKind =>
  MANUSCRIPT_KINDS.some((kind) => kind.id === value);

/**
 * The test for a string must come first, because the check for custom kinds calls `startsWith` on
 * the value.
 */
const isManuscriptKind = (value: unknown): value is ManuscriptKind =>
  typeof value === 'string' &&
  (value === NEWSLETTER_MANUSCRIPT_KIND ||
    isBuiltInBookManuscriptKind(value) ||
    isCustomManuscriptKindId(value));

/**
 * Nothing is trimmed or converted to lower case, so " novel" and "Novel" give null.
 */
export const parseManuscriptKind = (value: unknown): ManuscriptKind | null =>
  isManuscriptKind(value) ? value : null;

export const parseArticleKind = (value: unknown): ArticleKind | null =>
  value === ARTICLE_KIND_BLOG || value === ARTICLE_KIND_NEWSLETTER ? value : null;
