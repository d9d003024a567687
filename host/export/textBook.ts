import { isCustomTitlePageContent } from '../../shared/books/bookMatter';
import type { PreviewBook, PreviewSection } from '../../shared/publication/previewBook';
import { printedTitlePages, type TitlePageMode } from '../../shared/publication/printUnits';

/** What the author chose for this one export. */
export interface ExportOptions {
  title: string;
  author: string;
  /** Stands for a chapter without a title where a title is needed. */
  chapterLabel: string;
  manuscriptLabel: string;
  presetKey: string;
  titlePageMode: TitlePageMode;
}

/** A book as its writers get it: under the title and author of the export. */
export interface TextExportBook extends PreviewBook {
  /** Only pictures in this folder are the book's. */
  workspacePath: string;
  titlePageMode: TitlePageMode;
}

export const resolveTextExportBook = (
  workspacePath: string,
  book: PreviewBook,
  { title, author, titlePageMode }: ExportOptions,
): TextExportBook => ({ ...book, workspacePath, title, author, titlePageMode });

const writtenTitlePages = ({ titlePageMode, sections }: TextExportBook): PreviewSection[] =>
  printedTitlePages(sections, titlePageMode).filter(({ content }) => isCustomTitlePageContent(content));

/** The title page that the author wrote, unless a generated one is wanted or nothing was written. */
export const findCustomTitlePage = (book: TextExportBook): PreviewSection | null =>
  writtenTitlePages(book)[0] ?? null;

/** What follows the title page. Blank pages belong to printed books. */
export function exportedSections(book: TextExportBook): PreviewSection[] {
  const [, ...furtherTitlePages] = writtenTitlePages(book);
  return book.sections.filter((section) =>
    section.layout === 'title' ? furtherTitlePages.includes(section) : section.layout !== 'blank',
  );
}
