/*
 * Wraps a Tiptap editor in the `TextEditor` interface, through which a save session can load,
 * read, count and lock the text. Edits are reported through `onChanged`.
 */
import { Editor } from '@tiptap/core';
import { loadHtml } from '../../editor/document/readHtml';
import { countEditorDocumentWords } from '../../editor/document/wordCount';
import { serializeRichTextHtml } from '../../editor/document/writeHtml';
import type { TextEditor } from '../../editor/saving/saveSession';
import { createDocumentExtensions } from '../../editor/schema/documentExtensions';

/** Edits a note in the right sidebar, with all extensions of the main editor: otherwise saving would drop content. */
export class NoteText implements TextEditor {
  readonly editor: Editor;

  constructor(label: string, onChanged: () => void) {
    this.editor = new Editor({
      extensions: createDocumentExtensions('note', { placeholder: '' }),
      editorProps: {
        attributes: {
          class: 'editor-prose entity-rich-text-surface',
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': label,
        },
      },
      onUpdate: onChanged,
    });
  }

  /**
   * Document nodes are immutable: an edit puts a new object here, so comparing two references is
   * enough to notice a change.
   */
  get text(): object {
    return this.editor.state.doc;
  }

  html = (): string => serializeRichTextHtml(this.editor);
  countWords = (): number => countEditorDocumentWords(this.editor.state.doc);
  load = (_type: string, html: string): void => loadHtml(this.editor, html);
  /**
   * The `false` stops Tiptap from emitting an update, which would call `onChanged` although no
   * text has changed.
   */
  setEditable = (isEditable: boolean): void => void this.editor.setEditable(isEditable, false);
  destroy = (): void => this.editor.destroy();
}
