import { isCustomTitlePageContent } from '../../shared/books/bookMatter';
import type { PreviewBook, PreviewSection } from '../../shared/publication/previewBook';
import { printedTitlePages, type TitlePageMode } from '../../shared/publication/printUnits';

export interface ExportOptions {
  title: string;
  author: string;
  /** The title of untitled chapters and sections in an ePUB, which requires one. */
  chapterLabel: string;
  manuscriptLabel: string;
  presetKey: string;
  titlePageMode: TitlePageMode;
}

/** A book as it is exported: with the title and author that were chosen for this export. */
export interface TextExportBook extends PreviewBook {
  /** Only image files inside this folder may be exported. */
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

/** The sections after the title page. Blank pages are left out: only printed books need them. */
export function exportedSections(book: TextExportBook): PreviewSection[] {
  const [, ...furtherTitlePages] = writtenTitlePages(book);
  return book.sections.filter((section) =>
    section.layout === 'title' ? furtherTitlePages.includes(section) : section.layout !== 'blank',
  );
}
