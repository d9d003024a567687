/**
 * What stands around the text and is built in folders of its own. To put a tool in, replace its null by the component;
 * it is drawn in its place whenever the open document has it.
 */
import type { Editor } from '@tiptap/core';
import type { ComponentType } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { ChapterDetailsMenu } from '../../books/details/ChapterDetailsMenu';
import { NoteLinkPicker } from '../../library/notes/document/NoteLinkPicker';
import { NoteMetadataPanel } from '../../library/notes/document/NoteMetadataPanel';
import { DocumentLinks } from '../../storybible/links/DocumentLinks';
import { EditorComments } from '../comments/EditorComments';
import { EditorMentions } from '../mentions/EditorMentions';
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

type Tool = ComponentType<ToolProperties> | null;

export const tools = {
  /**
   * editor/comments, for chapters, scenes and articles: the toolbar and composer over a selection, the anchors, and
   * clicks on them (a ProseMirror plugin of its own; mentions and links are asked before it).
   */
  Comments: EditorComments as Tool,
  /** editor/mentions, while entity links are on: the menu under "@" with its keys, and the dialog that creates. */
  Mentions: EditorMentions as Tool,
  /** editor/details: the button "Chapter details" at the right end of the meta bar, with its menu. */
  Details: ChapterDetailsMenu as Tool,
  /** editor/notes: the picker above a note's title. */
  NoteLinks: NoteLinkPicker as Tool,
  /** editor/notes: the details under a note's text. */
  NoteMetadata: NoteMetadataPanel as Tool,
  /** Under a research document. */
  Tags: NoteMetadataPanel as Tool,
  /** The records and documents linked to this one, under the text, while entity links are on. */
  Links: DocumentLinks as Tool,
};
