import { isCustomTitlePageContent } from '../../shared/publication/bookMatter';
import type { PreviewBook, PreviewSection } from '../../shared/publication/previewBook';
import type { TitlePageMode } from '../../shared/publication/printUnits';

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

/** The title page that the author wrote, unless a generated one is wanted or nothing was written. */
export function findCustomTitlePage({ titlePageMode, sections }: TextExportBook): PreviewSection | null {
  const page = sections.find(({ layout }) => layout === 'title');
  const isUsed = titlePageMode !== 'force-generated' && isCustomTitlePageContent(page?.content);
  return (isUsed && page) || null;
}

/** Title pages stand at the front, whichever is used; blank pages belong to printed books. */
export const exportedSections = ({ sections }: PreviewBook): PreviewSection[] =>
  sections.filter(({ layout }) => layout !== 'blank' && layout !== 'title');
