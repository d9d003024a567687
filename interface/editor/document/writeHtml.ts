import type { Editor } from '@tiptap/core';
import { DOMSerializer, type Node } from '@tiptap/pm/model';

/** The document as it is stored. Built outside the page, where a picture's path is not taken for an address. */
export function writeHtml(doc: Node): string {
  const page = document.implementation.createHTMLDocument();
  const body = page.createElement('div');
  DOMSerializer.fromSchema(doc.type.schema).serializeFragment(doc.content, { document: page }, body);
  // The browser ends every style with ";", the stored form of blocks does not.
  for (const block of body.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6, figure)[style]'))
    block.setAttribute('style', block.getAttribute('style')?.replace(/;$/, '') ?? '');
  return body.innerHTML;
}

export const serializeRichTextHtml = (editor: Editor): string => writeHtml(editor.state.doc);
