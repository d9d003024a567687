import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { flushSync } from 'react-dom';
import type { DocumentRecord } from '../../../shared/records';
import { isCommentedPassage } from '../comments/anchors';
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
  const canAddComment = useEditorState({
    editor,
    selector: ({ editor: { state } }) =>
      !state.selection.empty && !isCommentedPassage(state.doc, state.selection),
  });
  return (
    <RichTextToolbar
      editor={editor}
      projectId={panel.project?.id ?? null}
      commentsEnabled={commentDocumentTypes.has(document.type)}
      canAddComment={canAddComment}
      dropCapEnabled={dropCapDocumentTypes.has(document.type)}
      rewriteEnabled={panel.onRewriteSelection !== undefined}
      onRewriteSelection={panel.onRewriteSelection}
      onAddComment={() => {
        // An open one takes the new passage. Otherwise the text would keep the focus, and the comment replace its words.
        flushSync(() => panel.onCommentComposerOpenChange(false));
        panel.onCommentComposerOpenChange(true);
      }}
    />
  );
}
