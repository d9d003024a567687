/*
 * Joins the editor's panel to the tools for chapter details, notes and links, handing them over as
 * components so that the panel needn't import them.
 */
import { ChapterDetailsMenu } from '../../books/details/ChapterDetailsMenu';
import { EditorPanel, type EditorPanelProperties } from '../../editor/panel/EditorPanel';
import type { EditorTools } from '../../editor/panel/tools';
import { NoteLinkPicker } from '../../library/notes/document/NoteLinkPicker';
import { NoteMetadataPanel } from '../../library/notes/document/NoteMetadataPanel';
import { DocumentLinks } from '../../storybible/links/DocumentLinks';

/**
 * Created once, outside the component, so the panel gets the same object at every render.
 */
const tools: EditorTools = {
  Details: ChapterDetailsMenu,
  NoteLinks: NoteLinkPicker,
  NoteMetadata: NoteMetadataPanel,
  Links: DocumentLinks,
};

/** The editor, with tools from folders that `interface/editor` can't import. */
export const WritingPage = (panel: Omit<EditorPanelProperties, 'tools'>) => (
  <EditorPanel {...panel} tools={tools} />
);
