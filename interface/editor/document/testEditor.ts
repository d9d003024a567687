import { type AnyExtension, Editor } from '@tiptap/core';
import { onTestFinished } from 'vitest';
import { createDocumentExtensions } from '../schema/documentExtensions';
import { loadHtml } from './readHtml';

/** An editor as a chapter has it, for as long as the test runs: left alone, its timers would outlive the page. */
export function editorWith(
  html: string,
  extensions: AnyExtension[] = createDocumentExtensions('chapter', { placeholder: '' }),
): Editor {
  const editor = new Editor({ extensions });
  onTestFinished(() => editor.destroy());
  loadHtml(editor, html);
  return editor;
}
