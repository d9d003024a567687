import { expect, test } from 'vitest';
import { sanitizeExportFileName } from './exportFileName';

test.each([
  ['Low Water', 'Low Water'],
  ['Who? "Me": a/b\\c |\n d. . ', 'Who Me a b c d'],
  [' ./?. . ', 'export'],
  ['', 'export'],
  ['nul', '_nul'],
  ['COM1', '_COM1'],
  ['Nul Points', 'Nul Points'],
  ['ﬁn', 'fin'],
  [`${'a'.repeat(118)}. tail`, 'a'.repeat(118)],
  ['📖'.repeat(200), '📖'.repeat(60)],
  ['Ω'.repeat(200), 'Ω'.repeat(120)],
  ['書'.repeat(200), '書'.repeat(80)],
])('the title %j names a file', (title, name) => expect(sanitizeExportFileName(title)).toBe(name));
