/*
 * Sorts documents into the library's sections and writes the line of details on each card. Both
 * functions take the translator as an argument and keep no state, so they work without a rendered
 * page. The section id links them: the same document gets a different line depending on where it
 * is listed.
 */
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { getDateLocale, getLocalizedArticleStatusLabel, type Translator } from '../../i18n';

export type DocumentSectionId = 'imported' | 'chapters' | 'posts' | 'research';

export interface DocumentSection {
  id: DocumentSectionId;
  title: string;
  description: string;
  documents: DocumentRecord[];
}

/** Imported chapters and research are listed in two sections. Sections without documents are omitted. */
export function groupDocuments(
  documents: readonly DocumentRecord[],
  terms: Terminology,
  t: Translator,
): DocumentSection[] {
  // A project whose chapters are called "Post" uses its own plural as the title of the posts
  // section, e.g. "Entries".
  const { chapter, chapters, manuscripts } = terms;
  const sections: DocumentSection[] = [
    {
      id: 'imported',
      title: t('pages.library.importedDocuments'),
      description: t('pages.library.importedDesc'),
      documents: documents.filter(({ sourceType }) => sourceType),
    },
    {
      id: 'chapters',
      title: chapters,
      description: t('pages.library.chaptersDesc', {
        chapters,
        manuscripts: manuscripts.toLowerCase(),
      }),
      documents: documents.filter(({ type }) => type === 'chapter' || type === 'scene'),
    },
    {
      id: 'posts',
      title: chapter === 'Post' ? chapters : t('pages.library.posts'),
      description: t('pages.library.postsDesc'),
      documents: documents.filter(({ type, sourceType }) => type === 'article' && !sourceType),
    },
    {
      id: 'research',
      title: t('pages.library.research'),
      description: t('pages.library.researchDesc'),
      documents: documents.filter(({ type }) => type === 'research'),
    },
  ];
  // Filtering keeps the order above; LibraryPage relies on the imported section being first if it
  // exists.
  return sections.filter((section) => section.documents.length > 0);
}

export function getDocumentMeta(
  { sourceType, wordCount, status }: DocumentRecord,
  section: DocumentSectionId,
  t: Translator,
): string {
  const words = t('editor.panel.words', { count: wordCount.toLocaleString(getDateLocale()) });
  // Imports show their source instead of a stage, e.g. "docx · 1,234 words".
  if (section === 'imported') return `${sourceType} · ${words}`;
  const stage =
    section === 'posts' ? getLocalizedArticleStatusLabel(status, t) : t(`pages.library.status.${status}`);
  return `${words} · ${stage}`;
}
