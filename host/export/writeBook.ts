import type { DocumentRecord, ExportFormat } from '../../shared/records';
import { readStoredCover } from '../database/media/images';
import type { ExportOptions, TextExportBook } from './textBook';

/** One export, with all that its writer needs. */
export interface ExportJob {
  format: ExportFormat;
  outputPath: string;
  manuscript: Pick<DocumentRecord, 'layoutSettings'>;
  book: TextExportBook;
  options: ExportOptions;
}

/**
 * Writes the file. Only a PDF is printed by the author's browser: for that the answer is the page to print. What a
 * format needs is loaded with it.
 */
export async function writeBook(job: ExportJob): Promise<string | null> {
  const { format, outputPath, manuscript, book, options } = job;
  switch (format) {
    case 'markdown':
      await (await import('./markdown/book')).writeMarkdownBook(book, outputPath);
      return null;
    case 'docx':
      for (const cover of [book.covers.front, book.covers.back])
        if (cover) await readStoredCover(book.workspacePath, cover);
      await (await import('./docx/book')).writeDocxBook(book, outputPath);
      return null;
    case 'epub':
      await (await import('./epub/book')).exportEpub(book, outputPath, options);
      return null;
    case 'html':
      await (await import('./html/book')).writeHtmlBook(manuscript, book, outputPath, options);
      return null;
    case 'pdf':
      return [...(await (await import('./html/book')).buildBookHtml(manuscript, book, options))].join('');
  }
}
