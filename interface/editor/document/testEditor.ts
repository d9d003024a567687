import { type AnyExtension, Editor } from '@tiptap/core';
import { createDocumentExtensions } from '../schema/documentExtensions';
import { loadHtml } from './readHtml';

/** An editor as a chapter has it, for tests. */
export function editorWith(
  html: string,
  extensions: AnyExtension[] = createDocumentExtensions('chapter', { placeholder: '' }),
): Editor {
  const editor = new Editor({ extensions });
  loadHtml(editor, html);
  return editor;
}
