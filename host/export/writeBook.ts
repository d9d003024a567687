import type { DocumentRecord, ExportFormat } from '../../shared/records';
import { readStoredCover } from '../database/media/images';
import type { ExportOptions, TextExportBook } from './textBook';

/** Everything that is needed to write one book to a file. */
export interface ExportJob {
  format: ExportFormat;
  outputPath: string;
  manuscript: Pick<DocumentRecord, 'layoutSettings'>;
  book: TextExportBook;
  options: ExportOptions;
}

/**
 * Writes the file and returns null. For a PDF, it returns the HTML instead, which the host prints with the browser. The
 * code of each format is loaded only when needed.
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
