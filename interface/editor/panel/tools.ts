import type { Editor } from '@tiptap/core';
import type { ComponentType } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import type { SaveSession } from '../saving/saveSession';
import type { DocumentEditor } from './documentEditor';
import type { EditorPanelProperties } from './EditorPanel';

export interface ToolProperties {
  /** Contains the text of `document`. For a document of another type it may be another instance. */
  editor: Editor;
  /** Wraps `editor`, and is the same object for all documents. */
  text: DocumentEditor;
  /** The document's fields; `runExclusive` for tasks that no save may interrupt, `onStored` to subscribe to saves. */
  saving: SaveSession;
  document: DocumentRecord;
  /** The properties of the `EditorPanel` that renders the tool. */
  panel: EditorPanelProperties;
}

type Tool = ComponentType<ToolProperties>;

/** Components around the text. The shell passes them in, because the editor may not import them. */
export interface EditorTools {
  /** The menu with the document's details, at the right end of the meta bar. */
  Details: Tool;
  /** Links a note to other documents and records, above its title. */
  NoteLinks: Tool;
  /** The tags of notes and research documents, under their text. */
  NoteMetadata: Tool;
  /** The records and documents linked to this one, under the text, while entity links are on. */
  Links: Tool;
}
