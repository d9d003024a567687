import { readFile } from 'node:fs/promises';
import {
  DROPPED_ELEMENTS,
  escapeText,
  type HtmlNode,
  parseHtmlFragment,
  writeElement,
  writeLink,
} from '../../shared/text/htmlFragment';
import { readWordFile } from './wordFile';

/** The text of a Word document with the formatting that documents know, and without its pictures. */
export async function docxToHtml(filePath: string): Promise<string> {
  return writeNodes(parseHtmlFragment(await readWordFile(await readFile(filePath))));
}

const KEPT = new Set('p h1 h2 h3 h4 h5 h6 strong em s ul ol li blockquote pre code'.split(' '));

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
