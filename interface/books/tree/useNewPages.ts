import { getBookSectionDefaultContent } from '../../../shared/books/bookSections';
import { getNextBookPartTitle } from '../../../shared/books/bookStructure';
import type { DocumentRecord, SectionKind, Terminology } from '../../../shared/records';
import { unlessEnglish, useLocale } from '../../i18n';
import { getNextChapterTitle } from '../../session/create';

interface Book {
  projectId: string;
  manuscriptId: string;
  documents: readonly DocumentRecord[];
  terms: Terminology;
}

/** The requests that create pages in a book, with default titles and texts in the author's language. */
export function useNewPages({ projectId, manuscriptId, documents, terms }: Book) {
  const { locale, t } = useLocale();
  const { createChapter, createBookPart, createBookSection } = window.lorewick.documents;
  const book = { projectId, manuscriptId };
  return {
    addChapter: () =>
      createChapter({
        ...book,
        parentId: manuscriptId,
        title: getNextChapterTitle(documents, terms, manuscriptId),
      }),
    addPart: () =>
      createBookPart({
        ...book,
        title: unlessEnglish(getNextBookPartTitle(manuscriptId, documents, t('documentLabels.part'))),
      }),
    addSection: (sectionKind: SectionKind) =>
      createBookSection({
        ...book,
        sectionKind,
        title: unlessEnglish(t(`book.sections.${sectionKind}.defaultTitle`)),
        content: unlessEnglish(getBookSectionDefaultContent(sectionKind, t('authors.roles.author'), locale)),
      }),
  };
}
