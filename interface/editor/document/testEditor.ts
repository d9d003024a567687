import { type AnyExtension, Editor } from '@tiptap/core';
import { onTestFinished } from 'vitest';
import { createDocumentExtensions } from '../schema/documentExtensions';
import { loadHtml } from './readHtml';

/** A chapter's editor. It is destroyed with the test, because its timers would outlive the test's page. */
export function editorWith(
  html: string,
  extensions: AnyExtension[] = createDocumentExtensions('chapter', { placeholder: '' }),
): Editor {
  const editor = new Editor({ extensions });
  onTestFinished(() => editor.destroy());
  loadHtml(editor, html);
  return editor;
}
