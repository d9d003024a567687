import { readFile } from 'node:fs/promises';
import {
  DROPPED_ELEMENTS,
  escapeText,
  type HtmlNode,
  parseHtmlFragment,
  writeElement,
  writeLink,
} from '../../shared/text/htmlFragment';
import { requireReadableZip } from './archive';

/** The text of a Word document with the formatting that documents know, and without its pictures. */
export async function docxToHtml(filePath: string): Promise<string> {
  const buffer = await readFile(filePath);
  requireReadableZip(buffer);
  const { default: mammoth } = await import('mammoth'); // slow to load, and rarely needed
  const { value } = await mammoth.convertToHtml(
    { buffer },
    // A document may bring rules of its own, which can write any element.
    { styleMap: ['u => u'], includeEmbeddedStyleMap: false, externalFileAccess: false },
  );
  return writeNodes(parseHtmlFragment(value));
}

const KEPT = new Set('p h1 h2 h3 h4 h5 h6 strong em u s ul ol li blockquote pre code'.split(' '));

const writeNodes = (nodes: HtmlNode[]): string =>
  nodes
    .map((node) => {
      if (typeof node === 'string') return escapeText(node);
      if (DROPPED_ELEMENTS.has(node.name)) return '';
      if (node.name === 'br') return '<br>';
      const body = writeNodes(node.children);
      // Any other link names a file on the computer where the document was written.
      if (node.name === 'a')
        return /^[a-z]+:/i.test(node.attributes.href ?? '') ? writeLink(node, body) : body;
      return KEPT.has(node.name) ? writeElement(node.name, {}, body) : body;
    })
    .join('');
