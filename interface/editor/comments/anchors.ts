/** Where comments stand in a document: as a mark on runs of text, or as an attribute of an image. */
import type { Editor } from '@tiptap/core';
import type { Mark, Node } from '@tiptap/pm/model';
import { NodeSelection, TextSelection } from '@tiptap/pm/state';
import type { AuthorImageAttributes } from '../images/imageAttributes';

type CommentTarget = { kind: 'image'; pos: number } | { kind: 'text'; from: number; to: number };

/** A selection that can be commented on. */
export interface CommentSelection {
  kind: 'image' | 'text';
  from: number;
  to: number;
  excerpt: string;
  /** Only set for an image. Text can get another comment, whose mark replaces the old one. */
  existingCommentId: string | null;
}

export function excerptFromSelection(text: string, maxLength = 140): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > maxLength ? `${line.slice(0, maxLength - 1)}…` : line;
}

const getImageCommentExcerpt = ({ caption, alt }: Pick<AuthorImageAttributes, 'caption' | 'alt'>): string =>
  excerptFromSelection(caption) || excerptFromSelection(alt) || 'Image';

export const isAuthorImage = (node: Node | null): boolean => node?.type.name === 'authorImage';

/** Whether a range is one image and nothing else. */
export function isImageRange(doc: Node, from: number, to: number): boolean {
  const node = doc.nodeAt(from);
  return isAuthorImage(node) && from + (node?.nodeSize ?? 0) === to;
}

export function resolveCommentSelection(editor: Editor, from: number, to: number): CommentSelection | null {
  if (from === to) return null;
  const { doc } = editor.state;
  if (isImageRange(doc, from, to)) {
    const image = doc.nodeAt(from)?.attrs as AuthorImageAttributes;
    const existingCommentId = image.commentId || null;
    return { kind: 'image', from, to, excerpt: getImageCommentExcerpt(image), existingCommentId };
  }
  const excerpt = excerptFromSelection(doc.textBetween(from, to, ' ', ' '));
  return excerpt ? { kind: 'text', from, to, excerpt, existingCommentId: null } : null;
}

const commentOf = (marks: readonly Mark[]): string | null =>
  marks.find(({ type, attrs }) => type.name === 'comment' && attrs.commentId)?.attrs.commentId ?? null;

/** The id of the comment on an image or a run of text. */
export const readCommentId = (node: Node): string | null =>
  isAuthorImage(node) ? node.attrs.commentId || null : commentOf(node.marks);

/** The id of the comment at a position in the text. It lies between two letters: either may have the comment. */
export function commentAt(doc: Node, position: number): string | null {
  const place = doc.resolve(position);
  return commentOf([...place.marks(), ...(place.nodeBefore?.marks ?? []), ...(place.nodeAfter?.marks ?? [])]);
}

/** Whether a range has a comment that begins and ends exactly with it. */
export function isCommentedPassage(doc: Node, { from, to }: { from: number; to: number }): boolean {
  const [start, end] = [doc.resolve(from), doc.resolve(to)];
  const commentBeside = (node: Node | null) => node && commentOf(node.marks);
  const id = commentBeside(start.nodeAfter);
  return (
    !!id &&
    commentBeside(end.nodeBefore) === id &&
    commentBeside(start.nodeBefore) !== id &&
    commentBeside(end.nodeAfter) !== id
  );
}

/** All images and runs of text with a comment, in the order of the text. One comment can have several. */
function commentedNodes(doc: Node): { id: string; node: Node; position: number }[] {
  const found: { id: string; node: Node; position: number }[] = [];
  doc.descendants((node, position) => {
    const id = readCommentId(node);
    if (id) found.push({ id, node, position });
  });
  return found;
}

export const commentIdsInDocument = (doc: Node): Set<string> =>
  new Set(commentedNodes(doc).map(({ id }) => id));

export function findCommentTargets({ state: { doc } }: Editor): Map<string, CommentTarget> {
  const targets = new Map<string, CommentTarget>();
  for (const { id, node, position } of commentedNodes(doc)) {
    const target = targets.get(id);
    const to = position + node.nodeSize;
    if (!target)
      targets.set(
        id,
        isAuthorImage(node) ? { kind: 'image', pos: position } : { kind: 'text', from: position, to },
      );
    else if (target.kind === 'text' && !isAuthorImage(node)) target.to = to;
  }
  return targets;
}

/** The nearest element that scrolls its content: `element` itself or one around it. */
function findScrollParent(element: Element): Element | null {
  for (
    let parent: Element | null = element;
    parent && parent !== document.body;
    parent = parent.parentElement
  ) {
    const scrolls = ['auto', 'scroll'].includes(getComputedStyle(parent).overflowY);
    if (scrolls && parent.scrollHeight > parent.clientHeight) return parent;
  }
  return null;
}

/** Centres a comment's passage or image in the view and moves the selection there; false if it isn't found. */
export function scrollEditorToComment(editor: Editor, commentId: string): boolean {
  const target = findCommentTargets(editor).get(commentId);
  if (!target) return false;
  const { view } = editor;
  const { tr, doc } = editor.state;
  // In text, only the caret moves: if the passage were selected, the next key would replace it.
  const selection =
    target.kind === 'image' ? NodeSelection.create(doc, target.pos) : TextSelection.create(doc, target.to);
  view.focus();
  view.dispatch(tr.setSelection(selection).scrollIntoView());
  requestAnimationFrame(() => {
    if (!editor.isDestroyed) centre(editor, commentId, selection.from);
  });
  return true;
}

function centre({ view }: Editor, commentId: string, position: number): void {
  const anchor = view.dom.querySelector(`[data-comment-id="${CSS.escape(commentId)}"]`);
  // Not smoothly: paragraphs that scroll by get their real height, and would push the passage out of view.
  if (anchor) anchor.scrollIntoView({ block: 'center', inline: 'nearest' });
  else {
    const page = findScrollParent(view.dom);
    if (!page) return;
    const { top } = page.getBoundingClientRect();
    const distance = view.coordsAtPos(position).top - top - page.clientHeight / 2;
    page.scrollTo({ top: Math.max(0, page.scrollTop + distance) });
  }
}
