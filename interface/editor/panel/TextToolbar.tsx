import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import type { DocumentRecord } from '../../../shared/records';
import { commentDocumentTypes, dropCapDocumentTypes } from '../schema/documentExtensions';
import { RichTextToolbar } from '../toolbar/RichTextToolbar';
import type { EditorPanelProperties } from './EditorPanel';

/** The formatting toolbar. It offers comments and drop caps only for types of document that can have them. */
export function TextToolbar({
  editor,
  document,
  panel,
}: {
  editor: Editor;
  document: DocumentRecord;
  panel: EditorPanelProperties;
}) {
  const hasSelection = useEditorState({ editor, selector: (now) => !now.editor.state.selection.empty });
  return (
    <RichTextToolbar
      editor={editor}
      projectId={panel.project?.id ?? null}
      commentsEnabled={commentDocumentTypes.has(document.type)}
      canAddComment={hasSelection}
      dropCapEnabled={dropCapDocumentTypes.has(document.type)}
      rewriteEnabled={panel.onRewriteSelection !== undefined}
      onRewriteSelection={panel.onRewriteSelection}
      onAddComment={() => panel.onCommentComposerOpenChange(true)}
    />
  );
}
