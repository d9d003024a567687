import { ChapterDetailsMenu } from '../../books/details/ChapterDetailsMenu';
import { EditorPanel, type EditorPanelProperties } from '../../editor/panel/EditorPanel';
import type { EditorTools } from '../../editor/panel/tools';
import { NoteLinkPicker } from '../../library/notes/document/NoteLinkPicker';
import { NoteMetadataPanel } from '../../library/notes/document/NoteMetadataPanel';
import { DocumentLinks } from '../../storybible/links/DocumentLinks';

const tools: EditorTools = {
  Details: ChapterDetailsMenu,
  NoteLinks: NoteLinkPicker,
  NoteMetadata: NoteMetadataPanel,
  Links: DocumentLinks,
};

/** The editor with the tools that other rooms put around its text. */
export const WritingPage = (panel: Omit<EditorPanelProperties, 'tools'>) => (
  <EditorPanel {...panel} tools={tools} />
);
