/*
 * Describes the editor's formatting, insertion and history commands as plain objects, so that a
 * button and a menu item can share one label, icon and action. No editor is held here: `run` and
 * `isActive` get it at the time of the call. Each `run` is a chain that puts the focus back into
 * the text before it changes anything, because a click in a menu can have moved it.
 */
import type { Editor } from '@tiptap/core';
import {
  Asterisk,
  Baseline,
  Bold,
  Italic,
  List,
  ListOrdered,
  type LucideIcon,
  Quote,
  Redo2,
  SeparatorHorizontal,
  Strikethrough,
  Undo2,
} from 'lucide-react';
import { isDropCapActive } from '../schema/dropCap';

/** A command of the toolbar, for a button or a menu item. */
export interface EditorCommand {
  /** The translation key of its name. */
  label: string;
  icon: LucideIcon;
  /**
   * Returns what the chain returns: false if one of its commands couldn't be applied.
   */
  run: (editor: Editor) => boolean;
  /** Only for a command that can be on or off. */
  isActive?: (editor: Editor) => boolean;
}

/**
 * `name` must be the mark's or node's name in the editor's schema, since `isActive` looks it up
 * there. `Required` lets callers use `isActive` without checking that it exists.
 */
const toggle = (
  label: string,
  icon: LucideIcon,
  name: string,
  run: EditorCommand['run'],
): Required<EditorCommand> => ({ label, icon, run, isActive: (editor) => editor.isActive(name) });

export const bold = toggle('editor.toolbar.format.bold', Bold, 'bold', (editor) =>
  editor.chain().focus().toggleBold().run(),
);
export const italic = toggle('editor.toolbar.format.italic', Italic, 'italic', (editor) =>
  editor.chain().focus().toggleItalic().run(),
);
export const strike = toggle('editor.toolbar.format.strikethrough', Strikethrough, 'strike', (editor) =>
  editor.chain().focus().toggleStrike().run(),
);
export const bulletList = toggle('editor.toolbar.format.bulletList', List, 'bulletList', (editor) =>
  editor.chain().focus().toggleBulletList().run(),
);
/**
 * The schema's name for this list differs from the one in the label.
 */
export const numberedList = toggle(
  'editor.toolbar.format.numberedList',
  ListOrdered,
  'orderedList',
  (editor) => editor.chain().focus().toggleOrderedList().run(),
);
export const quote = toggle('editor.toolbar.format.quote', Quote, 'blockquote', (editor) =>
  editor.chain().focus().toggleBlockquote().run(),
);
/**
 * Not made with `toggle`, because its state comes from `isDropCapActive` and not from a schema
 * name.
 */
export const dropCap: Required<EditorCommand> = {
  label: 'editor.toolbar.dropCap',
  icon: Baseline,
  run: (editor) => editor.chain().focus().toggleDropCap().run(),
  isActive: isDropCapActive,
};

/**
 * This and the commands below act once and have no lasting state, so they leave out `isActive`.
 */
export const sceneBreak: EditorCommand = {
  label: 'editor.toolbar.insert.sceneBreak',
  icon: Asterisk,
  run: (editor) => editor.chain().focus().insertSceneBreak('strike').run(),
};
export const pageBreak: EditorCommand = {
  label: 'editor.toolbar.insert.pageBreak',
  icon: SeparatorHorizontal,
  run: (editor) => editor.chain().focus().insertPageBreak().run(),
};
export const undo: EditorCommand = {
  label: 'editor.toolbar.undo',
  icon: Undo2,
  run: (editor) => editor.chain().focus().undo().run(),
};
export const redo: EditorCommand = {
  label: 'editor.toolbar.redo',
  icon: Redo2,
  run: (editor) => editor.chain().focus().redo().run(),
};
