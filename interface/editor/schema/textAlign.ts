/*
 * Limits text alignment to paragraphs and headings, with one list of the permitted values.
 */
import { TextAlign } from '@tiptap/extension-text-align';

export const TEXT_ALIGNMENTS = ['left', 'center', 'right'] as const;
export type TextAlignment = (typeof TEXT_ALIGNMENTS)[number];

export const EditorTextAlign = TextAlign.configure({
  types: ['paragraph', 'heading'],
  alignments: [...TEXT_ALIGNMENTS],
});
