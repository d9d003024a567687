import { APP_NAME } from '../../shared/identity';

const TRAILER =
  /trailer\s*<<\s*\/Size (\d+)\s*\/Root (\d+ \d+ R)\s*\/Info (\d+) 0 R\s*>>\s*startxref\s*(\d+)\s*%%EOF\s*$/;

const pdfText = (text: string): string =>
  `<${Buffer.from(`\ufeff${text}`, 'utf16le').swap16().toString('hex')}>`;

/**
 * Sets title, author and creator of a PDF, because the browser names itself as the creator and leaves out the author.
 * This is an incremental update: a new info dictionary at the end of the file replaces the old one.
 */
export function withPdfInfo(pdf: Buffer, { title, author }: { title: string; author: string }): Buffer {
  const [, size, root, info, previous] =
    TRAILER.exec(pdf.toString('latin1', Math.max(0, pdf.length - 500))) ?? [];
  if (!info) return pdf;
  const date = `D:${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}Z`;
  const fields = [
    `/Title ${pdfText(title)}`,
    ...(author ? [`/Author ${pdfText(author)}`] : []),
    `/Creator ${pdfText(APP_NAME)}`,
    `/CreationDate (${date})`,
  ];
  const record = `\n${info} 0 obj\n<<${fields.join('\n')}>>\nendobj\n`;
  const end = [
    `xref\n${info} 1\n${String(pdf.length + 1).padStart(10, '0')} 00000 n `,
    `trailer\n<</Size ${size}/Root ${root}/Info ${info} 0 R/Prev ${previous}>>`,
    `startxref\n${pdf.length + record.length}\n%%EOF\n`,
  ];
  return Buffer.concat([pdf, Buffer.from(record + end.join('\n'), 'latin1')]);
}
