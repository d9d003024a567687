import type { AnyExtension } from '@tiptap/core';
import type { DocumentType } from '../../../shared/records';
import { CommentMark, type CommentOptions } from './comment';
import { createRichTextExtensions } from './createRichTextExtensions';
import { DropCap } from './dropCap';
import { EntityMentionMark } from './entityMention';
import { TextKeys } from './textKeys';

export const commentDocumentTypes: ReadonlySet<DocumentType> = new Set(['chapter', 'scene', 'article']);
export const dropCapDocumentTypes: ReadonlySet<DocumentType> = new Set([
  'chapter',
  'scene',
  'section',
  'article',
]);
export const entityMentionDocumentTypes: ReadonlySet<DocumentType> = new Set([
  'chapter',
  'scene',
  'article',
  'note',
  'research',
]);

/**
 * The extensions for a type of document. Mentions are included even while entity links are switched off: without them,
 * an edited chapter would lose its mentions.
 */
export const createDocumentExtensions = (
  type: DocumentType,
  { placeholder, ...comments }: { placeholder: string } & Partial<CommentOptions>,
): AnyExtension[] =>
  createRichTextExtensions({
    placeholder,
    additionalExtensions: [
      TextKeys,
      ...(dropCapDocumentTypes.has(type) ? [DropCap] : []),
      ...(entityMentionDocumentTypes.has(type) ? [EntityMentionMark] : []),
      ...(commentDocumentTypes.has(type) ? [CommentMark.configure(comments)] : []),
    ],
  });
