import { type AnyExtension, Editor } from '@tiptap/core';
import { CommentMark } from '../schema/comment';
import { createRichTextExtensions } from '../schema/createRichTextExtensions';
import { DropCap } from '../schema/dropCap';
import { EntityMentionMark } from '../schema/entityMention';
import { loadHtml } from './readHtml';

/** An editor as a chapter has it, for tests. */
export function editorWith(
  html: string,
  additionalExtensions: AnyExtension[] = [DropCap, EntityMentionMark, CommentMark],
): Editor {
  const editor = new Editor({ extensions: createRichTextExtensions({ additionalExtensions }) });
  loadHtml(editor, html);
  return editor;
}
