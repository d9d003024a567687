import { Mark } from '@tiptap/core';
import { Fragment, type Node, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    comment: {
      setComment: (comment: { commentId: string }) => ReturnType;
      unsetComment: () => ReturnType;
      /** Takes the mark away wherever the comment has one; false when it has none. */
      removeCommentById: (commentId: string) => ReturnType;
    };
  }
}

export interface CommentOptions {
  /** Whether pasted text keeps its mark of a comment: not if another document's text still has the comment. */
  isOwnComment: (commentId: string) => boolean;
}

export const CommentMark = Mark.create<CommentOptions>({
  name: 'comment',
  inclusive: false,
  addOptions: () => ({ isOwnComment: () => true }),
  addAttributes: () => ({
    commentId: {
      default: null,
      parseHTML: (element) => element.getAttribute('data-comment-id'),
      renderHTML: ({ commentId }) => ({ commentid: commentId, 'data-comment-id': commentId }),
    },
  }),
  parseHTML: () => [{ tag: 'span[data-comment-id]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { ...HTMLAttributes, class: 'editor-comment' }, 0],
  addCommands() {
    return {
      setComment:
        (comment) =>
        ({ commands }) =>
          commands.setMark(this.name, comment),
      unsetComment:
        () =>
        ({ commands }) =>
          commands.unsetMark(this.name),
      removeCommentById:
        (commentId) =>
        ({ tr, dispatch }) => {
          let isFound = false;
          tr.doc.descendants((node, position) => {
            const mark = node.marks.find(
              ({ type, attrs }) => type === this.type && attrs.commentId === commentId,
            );
            if (!mark) return;
            isFound = true;
            if (dispatch) tr.removeMark(position, position + node.nodeSize, mark);
          });
          return isFound;
        },
    };
  },
  addProseMirrorPlugins() {
    const keepOwnIn = ({ content }: Fragment) => Fragment.from(content.map(keepOwn));
    const keepOwn = (node: Node): Node => {
      const marks = node.marks.filter(
        ({ type, attrs }) => type !== this.type || this.options.isOwnComment(attrs.commentId),
      );
      if (node.isText) return node.mark(marks);
      const { commentId } = node.attrs;
      const isForeign = commentId && !this.options.isOwnComment(commentId);
      const attributes = isForeign ? { ...node.attrs, commentId: null } : node.attrs;
      return node.type.create(attributes, keepOwnIn(node.content), marks);
    };
    return [
      new Plugin({
        props: {
          transformPasted: ({ content, openStart, openEnd }) =>
            new Slice(keepOwnIn(content), openStart, openEnd),
        },
      }),
    ];
  },
});
