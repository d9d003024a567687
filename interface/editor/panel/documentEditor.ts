import { type AnyExtension, Editor } from '@tiptap/core';
import type { EditorState, Plugin } from '@tiptap/pm/state';
import type { DocumentType } from '../../../shared/records';
import { createStore } from '../../shell/session/observable';
import { loadHtml } from '../document/readHtml';
import { countEditorDocumentWords, getEditorDocumentText } from '../document/wordCount';
import { serializeRichTextHtml } from '../document/writeHtml';
import type { TextEditor } from '../saving/saveSession';
import { createDocumentExtensions } from '../schema/documentExtensions';
import { createTextHandlers, type TextLinks } from './textHandlers';

interface DocumentEditorOptions extends TextLinks {
  placeholder(): string;
  onLoaded(editor: DocumentEditor): void;
  onChanged(editor: DocumentEditor): void;
}

/**
 * The text of the open document. Types of documents that allow different things have an editor of their own, and
 * it changes only when the next document is loaded: an empty editor is never taken for the text of the one before.
 */
export class DocumentEditor implements TextEditor {
  readonly store = createStore<{ editor: Editor | null }>({ editor: null });
  /** Comments on pasted text stay when they belong to the open document. */
  isOwnComment: (commentId: string) => boolean = () => true;
  private kind = '';
  private written: { text: object; html: string } | null = null;
  private documentId: string | null = null;
  /** The texts left since the editor was made, each with what can be undone in it. */
  private readonly left = new Map<string, { html: string; state: EditorState }>();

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

  load(type: DocumentType, html: string, documentId: string): void {
    if (this.documentId) this.left.set(this.documentId, { html: this.html(), state: this.editor.state });
    const placeholder = this.options.placeholder();
    const extensions = createDocumentExtensions(type, {
      placeholder,
      isOwnComment: (commentId) => this.isOwnComment(commentId),
    });
    const kind = [placeholder, ...extensions.map(({ name }) => name)].join();
    if (kind !== this.kind) this.replace(extensions, placeholder);
    this.kind = kind;
    this.documentId = documentId;
    const left = this.left.get(documentId);
    // Only as it was left: what was changed elsewhere must not be undone by a change that came before it.
    if (left?.html === html) returnTo(this.editor, left.state);
    else loadHtml(this.editor, html);
    this.options.onLoaded(this);
  }

  setEditable(isEditable: boolean): void {
    this.editor.setEditable(isEditable, false);
  }

  destroy(): void {
    const { editor } = this.store.getState();
    this.kind = '';
    this.documentId = null;
    this.left.clear();
    this.store.setState({ editor: null });
    editor?.destroy();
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

/** The plugin that remembers what can be undone: its key has no name to import. */
const isHistory = ({ spec }: Plugin): boolean =>
  (spec.key as { key?: string } | undefined)?.key === 'history$';

/** Everything else that the editor knew of the text belongs to the visit that is over. */
function returnTo({ view }: Editor, left: EditorState): void {
  const { plugins } = view.state;
  const text = left.reconfigure({ plugins: plugins.filter(isHistory) });
  view.updateState(text.reconfigure({ plugins }));
  view.dispatch(view.state.tr);
}
