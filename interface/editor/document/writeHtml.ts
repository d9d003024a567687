import type { Editor } from '@tiptap/core';
import { DOMSerializer, type Node } from '@tiptap/pm/model';

// Nodes never change, so a save of a long chapter writes the blocks that were edited and joins them to the others.
const written = new WeakMap<Node, string>();
let sheet: HTMLElement | undefined;

function writeBlock(block: Node): string {
  const known = written.get(block);
  if (known !== undefined) return known;
  // Outside the page, where a picture's path is not taken for an address.
  sheet ??= document.implementation.createHTMLDocument().createElement('div');
  const serializer = DOMSerializer.fromSchema(block.type.schema);
  sheet.replaceChildren(serializer.serializeNode(block, { document: sheet.ownerDocument }));
  // The browser ends every style with ";", the stored form of blocks does not.
  for (const styled of sheet.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6, figure)[style]'))
    styled.setAttribute('style', styled.getAttribute('style')?.replace(/;$/, '') ?? '');
  const html = sheet.innerHTML;
  written.set(block, html);
  return html;
}

/** The document as it is stored. */
const writeHtml = (doc: Node): string => doc.children.map(writeBlock).join('');

export const serializeRichTextHtml = (editor: Editor): string => writeHtml(editor.state.doc);
