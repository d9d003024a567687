import { requireReadableZip } from './archive';

interface WordOptions {
  /** What becomes of a document's own styles and breaks, in the converter's language. */
  styles?: string[];
  keepEmptyParagraphs?: boolean;
}

/** The HTML of a Word document. Its pictures have no source: that there are any is all that counts. */
export async function readWordFile(
  data: Buffer,
  { styles = [], keepEmptyParagraphs = false }: WordOptions = {},
): Promise<string> {
  requireReadableZip(data);
  const { default: mammoth } = await import('mammoth'); // slow to load, and rarely needed
  const { value } = await mammoth.convertToHtml(
    { buffer: await withPlainText(data) },
    {
      // Manuscripts underline what is to be printed in italics.
      styleMap: ['u => em', ...styles],
      // A document may bring rules of its own, which can write any element.
      includeEmbeddedStyleMap: false,
      externalFileAccess: false,
      ignoreEmptyParagraphs: !keepEmptyParagraphs,
      convertImage: mammoth.images.imgElement(async () => ({ src: '' })),
    },
  );
  return (
    value
      // The notes come behind the text, each with an arrow that no longer leads back.
      .replace(/ ?<a href="#(?:foot|end)note-ref-\d+">↑<\/a>/g, '')
      .replace(/(<li id="(?:foot|end)note-\d+"><p>)\s+/g, '$1')
  );
}

/** The converter drops what stands in these, though it is text like any other. */
const HOLDERS = /<\/?w:(?:fldSimple|dir|bdo|ruby|rubyBase)\b[^>]*>/g;
const READING_AIDS = /<w:(rt|rubyPr)\b.*?<\/w:\1>/gs;
/** Where a paragraph stood before it was moved. */
const MOVED = /(<\/?w:)moveFrom\b/g;

async function withPlainText(data: Buffer): Promise<Buffer> {
  const { default: JSZip } = await import('jszip');
  const archive = await JSZip.loadAsync(data);
  const path = 'word/document.xml';
  const stored = (await archive.file(path)?.async('string')) ?? '';
  const text = stored.replace(READING_AIDS, '').replace(HOLDERS, '').replace(MOVED, '$1del');
  if (text === stored) return data;
  archive.file(path, text);
  return archive.generateAsync({ type: 'nodebuffer' });
}
