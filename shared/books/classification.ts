/** Which manuscripts are books and which are newsletters; which documents are posts and which are issues. */

import type { DocumentRecord, ProjectType } from '../records';
import { documentIndex, resolveManuscriptId } from './documentBooks';
import { ARTICLE_KIND_NEWSLETTER, NEWSLETTER_MANUSCRIPT_KIND } from './manuscriptKinds';

type Documents = readonly DocumentRecord[];

/**
 * `projectType` and `terms` matter only for chapters; an article is judged by its own kind and its
 * parent.
 */
interface PostOptions {
  documents?: Documents;
  projectType?: ProjectType | null;
  terms?: { chapter: string };
}

export const isNewsletterManuscript = (manuscript: Pick<DocumentRecord, 'manuscriptKind'>): boolean =>
  manuscript.manuscriptKind === NEWSLETTER_MANUSCRIPT_KIND;

/**
 * Each manuscript matches exactly one variant, since whatever isn't a newsletter counts as a book.
 */
export const matchesManuscriptSectionVariant = (
  manuscript: DocumentRecord,
  variant: 'books' | 'newsletter',
): boolean => isNewsletterManuscript(manuscript) === (variant === 'newsletter');

/**
 * A null id, or one that isn't in the list, gives false. The check of the type keeps other
 * documents that carry a `manuscriptKind` from counting.
 */
const isNewsletter = (id: string | null, documents: Documents): boolean => {
  const document = id === null ? undefined : documentIndex(documents)(id);
  return document?.type === 'manuscript' && isNewsletterManuscript(document);
};

/**
 * Looks at the article alone: one without a kind counts as a blog article, even if its parent is a
 * newsletter. `isBlogPostDocument` rules that case out first.
 */
export const isBlogArticle = (document: DocumentRecord): boolean =>
  document.type === 'article' && document.articleKind !== ARTICLE_KIND_NEWSLETTER;

/**
 * Only the direct parent is looked up. Without `documents` the article's own kind decides.
 */
export const isNewsletterArticle = (document: DocumentRecord, documents: Documents = []): boolean =>
  document.type === 'article' &&
  (document.articleKind === ARTICLE_KIND_NEWSLETTER || isNewsletter(document.parentId, documents));

/**
 * Unlike an article, a chapter is followed up the whole chain of parents, so a chapter inside a
 * part of a newsletter is an issue too.
 */
const isNewsletterChapter = (document: DocumentRecord, documents: Documents): boolean =>
  document.type === 'chapter' && isNewsletter(resolveManuscriptId(document, documents), documents);

export const isNewsletterIssueDocument = (
  document: DocumentRecord | null | undefined,
  documents: Documents = [],
): boolean =>
  !!document && (isNewsletterArticle(document, documents) || isNewsletterChapter(document, documents));

function isBlogPostDocument(
  document: DocumentRecord | null | undefined,
  { documents, projectType, terms }: PostOptions = {},
): boolean {
  // This must come first: a newsletter's chapter in a project of type "blog" would otherwise pass
  // the test for chapters below.
  if (!document || isNewsletterIssueDocument(document, documents)) return false;
  if (document.type === 'article') return isBlogArticle(document);
  return document.type === 'chapter' && (projectType === 'blog' || terms?.chapter === 'Post');
}

/**
 * The two cases exclude each other, because a newsletter issue is never a blog post.
 */
export const isPostStyleDocument = (
  document: DocumentRecord | null | undefined,
  options: PostOptions = {},
): boolean => isBlogPostDocument(document, options) || isNewsletterIssueDocument(document, options.documents);

export const collectNewsletterPublications = (documents: Documents): DocumentRecord[] =>
  documents.filter((document) => document.type === 'manuscript' && isNewsletterManuscript(document));

/**
 * The whole list goes to each check, and its index is cached for that array. After a change, pass
 * a new array, or lookups use the old index.
 */
export const collectNewsletterIssues = (documents: Documents): DocumentRecord[] =>
  documents.filter((document) => isNewsletterIssueDocument(document, documents));

/**
 * Returns direct children only and doesn't check that the publication is a newsletter. A chapter
 * inside a part of it is found by `collectNewsletterIssues` but not here.
 */
export const collectNewsletterPublicationIssues = (
  publicationId: string,
  documents: Documents,
): DocumentRecord[] =>
  documents.filter(
    ({ parentId, type }) => parentId === publicationId && (type === 'chapter' || type === 'article'),
  );
