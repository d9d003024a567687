import type { Editor } from '@tiptap/core';
import type { ComponentType } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import type { SaveSession } from '../saving/saveSession';
import type { DocumentEditor } from './documentEditor';
import type { EditorPanelProperties } from './EditorPanel';

export interface ToolProperties {
  /** Holds the text of `document`, always. A document of another kind brings another editor. */
  editor: Editor;
  /** `text.isOwnComment` decides which comments stay on pasted text. */
  text: DocumentEditor;
  /** Its fields; `inTurn` for work that no save may interrupt, `onStored` to hear what the store confirmed. */
  saving: SaveSession;
  document: DocumentRecord;
  /** Everything the panel was given. */
  panel: EditorPanelProperties;
}

type Tool = ComponentType<ToolProperties>;

/** What stands around the text and shows the records of other rooms, drawn whenever the open document has it. */
export interface EditorTools {
  /** At the right end of the meta bar, with its menu. */
  Details: Tool;
  /** Above a note's title. */
  NoteLinks: Tool;
  /** Under a note's text and a research document's. */
  NoteMetadata: Tool;
  /** The records and documents linked to this one, under the text, while entity links are on. */
  Links: Tool;
}
