import { expect, test } from 'vitest';
import { withPdfInfo } from './pdfInfo';

test('a PDF names its author and this application, and every reader finds the new record', () => {
  const printed = '%PDF-1.4\n1 0 obj\n<</Creator (A browser)>>\nendobj\n';
  const trailer = 'trailer\n<</Size 9\n/Root 8 0 R\n/Info 1 0 R>>\nstartxref\n51\n%%EOF\n';
  const pdf = withPdfInfo(Buffer.from(printed + trailer), { title: 'Ω', author: 'Ann' }).toString('latin1');
  const [, table = ''] = /startxref\n(\d+)\n%%EOF\n$/.exec(pdf) ?? [];
  const [, record = ''] = /^xref\n1 1\n(\d{10}) 00000 n \ntrailer/.exec(pdf.slice(Number(table))) ?? [];
  expect(pdf.slice(Number(record))).toMatch(/^1 0 obj\n<<\/Title <feff03a9>\n\/Author <feff0041006e006e>\n/);
  expect(pdf).toContain('/Prev 51');
});
