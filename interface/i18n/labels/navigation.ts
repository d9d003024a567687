/** Labels for the navigation menu, the search and the graph, and the project's own words for books and chapters. */
import {
  DOCUMENT_TYPES,
  type GraphEntityType,
  PROJECT_TYPES,
  type ProjectType,
  type Terminology,
} from '../../../shared/records';
import type { Translator } from '../translate';

/**
 * The left side is the navigation's own key, the right side a text key. The two can differ in more
 * than the prefix: 'reference-library' reads 'references.titlePage'.
 */
const navKeyToTranslation: Record<string, string> = {
  tags: 'tags.title',
  home: 'nav.home',
  activity: 'nav.activity',
  plugins: 'nav.plugins',
  settings: 'nav.settings',
  manuscripts: 'nav.manuscripts',
  'blog-posts': 'nav.blogPosts',
  'newsletter-issues': 'nav.newsletterIssues',
  'reference-library': 'references.titlePage',
  library: 'nav.library',
  worldbuilding: 'nav.worldbuilding',
  characters: 'nav.characters',
  items: 'nav.items',
  authors: 'nav.authors',
  timeline: 'nav.timeline',
  research: 'nav.research',
  notes: 'nav.notes',
  media: 'nav.media',
  graph: 'nav.graph',
  'writing-stats': 'nav.writingStats',
};

/**
 * Typed as sets of plain strings so that `has` accepts unchecked input.
 */
const projectTypes = new Set<string>(PROJECT_TYPES);
const documentTypes = new Set<string>(DOCUMENT_TYPES);

/**
 * A key outside the table is shown as it is. The own-property check matters for keys such as
 * "constructor", which would otherwise find an inherited function instead of a text key.
 */
export const translateNavLabel = (key: string, t: Translator): string =>
  Object.hasOwn(navKeyToTranslation, key) ? t(navKeyToTranslation[key] ?? key) : key;

export function getLocalizedTerminology(
  projectType: ProjectType | string | null | undefined,
  t: Translator,
): Terminology {
  // Null, undefined, an empty string and unknown types all use the words for 'other', so no text
  // key is built from an unknown type.
  const type = projectType && projectTypes.has(projectType) ? projectType : 'other';
  const word = (name: keyof Terminology) => t(`terminology.${type}.${name}`);
  return {
    projectLabel: word('projectLabel'),
    manuscript: word('manuscript'),
    manuscripts: word('manuscripts'),
    chapter: word('chapter'),
    chapters: word('chapters'),
    newManuscript: word('newManuscript'),
    newChapter: word('newChapter'),
    draftRoom: word('draftRoom'),
  };
}

/**
 * Takes the project's own word for manuscripts, so the placeholder follows the terminology. The
 * words Books, Notes and Characters would be inserted as "books, notes, characters".
 */
export function getSearchPlaceholder(terms: Pick<Terminology, 'manuscripts'>, t: Translator): string {
  const items = [terms.manuscripts, t('nav.notes'), t('nav.characters')];
  return t('nav.searchPlaceholder', { items: items.map((item) => item.toLowerCase()).join(', ') });
}

/**
 * An unknown type gets the general label for a document instead of a key that has no text.
 */
export const getLocalizedDocumentTypeLabel = (type: string, t: Translator): string =>
  t(`documentLabels.${documentTypes.has(type) ? type : 'document'}`);

export function getLocalizedSearchResultLabel(
  result: { kind: string; documentType?: string | null },
  t: Translator,
): string {
  switch (result.kind) {
    case 'reference':
      return t('references.singular');
    case 'item':
      return t('items.singular');
    // These kinds are spelled like their text keys, so the kind can be inserted directly. A
    // timeline event can't share this case, because its label is stored under `timeline`.
    case 'character':
    case 'location':
      return t(`documentLabels.${result.kind}`);
    case 'timeline_event':
      return t('documentLabels.timeline');
    case 'document':
      return getLocalizedDocumentTypeLabel(result.documentType ?? '', t);
    default:
      return t('documentLabels.document');
  }
}

export function getLocalizedWorkspaceSearchHint(hint: string, t: Translator): string {
  const key = `labels.workspaceSearch.hints.${hint}`;
  const text = t(key);
  // The translator returns the key itself when there is no text. Getting the key back therefore
  // means that the hint is unknown, and it is shown unchanged.
  return text === key ? hint : text;
}

/**
 * The return type demands a label for each entity type, so a new type doesn't compile until it has
 * one here.
 */
export const getLocalizedGraphEntityLabels = (t: Translator): Record<GraphEntityType, string> => ({
  tag: t('tags.title'),
  reference: t('references.graphLayer'),
  item: t('items.singular'),
  document: t('labels.graphEntity.document'),
  character: t('labels.graphEntity.character'),
  location: t('labels.graphEntity.location'),
  timeline_event: t('labels.graphEntity.timeline_event'),
  secret: t('labels.graphEntity.secret'),
  organization: t('labels.graphEntity.organization'),
});
