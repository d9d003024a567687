import { type AnyExtension, Editor } from '@tiptap/core';
import type { DocumentType } from '../../../shared/records';
import { createStore } from '../../session/observable';
import { loadHtml } from '../document/readHtml';
import { countEditorDocumentWords, getEditorDocumentText } from '../document/wordCount';
import { serializeRichTextHtml } from '../document/writeHtml';
import type { TextEditor } from '../saving/saveSession';
import { createDocumentExtensions } from '../schema/documentExtensions';
import { createTextHandlers, type TextLinks } from './textHandlers';
import { readPlace, type TextPlace } from './textPlace';

interface DocumentEditorOptions extends TextLinks {
  /** Names the document that is being loaded, in its workspace. */
  documentKey(): string;
  placeholder(): string;
  onLoaded(editor: DocumentEditor): void;
  onChanged(editor: DocumentEditor): void;
}

/** Where each text was left, for as long as the window is open. */
const places = new Map<string, TextPlace>();

/**
 * The text of the open document. Types of documents that allow different things have an editor of their own, and
 * it changes only when the next document is loaded: an empty editor is never taken for the text of the one before.
 */
export class DocumentEditor implements TextEditor {
  /** With the place where the author left the loaded text; null the first time. */
  readonly store = createStore<{ editor: Editor | null; place: TextPlace | null }>({
    editor: null,
    place: null,
  });
  /** Comments on pasted text stay when they belong to the open document. */
  isOwnComment: (commentId: string) => boolean = () => true;
  private kind = '';
  private openKey: string | null = null;
  private written: { text: object; html: string } | null = null;

  constructor(private readonly options: DocumentEditorOptions) {}

  private get editor(): Editor {
    const { editor } = this.store.getState();
    if (!editor) throw new Error('No document was loaded.');
    return editor;
  }

  get text(): object {
    return this.editor.state.doc;
  }

  /** Made once for each state of the text, and only for whoever needs it. */
  html(): string {
    const { text } = this;
    if (this.written?.text !== text) this.written = { text, html: serializeRichTextHtml(this.editor) };
    return this.written.html;
  }

  countWords = (): number => countEditorDocumentWords(this.editor.state.doc);
  plainText = (): string => getEditorDocumentText(this.editor.state.doc);

  load(type: DocumentType, html: string): void {
    const nextKey = this.options.documentKey();
    this.leave(nextKey);
    const placeholder = this.options.placeholder();
    const extensions = createDocumentExtensions(type, {
      placeholder,
      isOwnComment: (commentId) => this.isOwnComment(commentId),
    });
    const kind = [placeholder, ...extensions.map(({ name }) => name)].join();
    if (kind !== this.kind) this.replace(extensions, placeholder);
    this.kind = kind;
    loadHtml(this.editor, html);
    this.openKey = nextKey;
    this.store.setState({ place: places.get(nextKey) ?? null });
    this.options.onLoaded(this);
  }

  setEditable(isEditable: boolean): void {
    this.editor.setEditable(isEditable, false);
  }

  destroy(): void {
    this.leave();
    const { editor } = this.store.getState();
    this.kind = '';
    this.store.setState({ editor: null });
    editor?.destroy();
  }

  private leave(nextKey?: string): void {
    if (this.openKey) places.set(this.openKey, readPlace(this.editor, this.openKey === nextKey));
    this.openKey = null;
  }

  private replace(extensions: AnyExtension[], label: string): void {
    this.destroy();
    const editor = new Editor({
      extensions,
      editorProps: {
        attributes: {
          class: 'editor-prose',
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': label,
        },
        ...createTextHandlers(this.options),
        // The toolbar lies over the first lines, and the line being written needs some air below.
        scrollThreshold: { top: 56, right: 0, bottom: 48, left: 0 },
        scrollMargin: { top: 72, right: 0, bottom: 120, left: 0 },
      },
      onUpdate: () => this.options.onChanged(this),
    });
    this.store.setState({ editor });
  }
}
