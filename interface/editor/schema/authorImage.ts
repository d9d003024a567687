import { type Editor, Node } from '@tiptap/core';
import { NodeSelection } from '@tiptap/pm/state';
import { ReactNodeViewRenderer } from '@tiptap/react';
import {
  AUTHOR_IMAGE_INNER_STYLE,
  getAuthorImageBlockClassName,
  getAuthorImageWidthStyle,
  normalizeImageWrap,
} from '../../../shared/text/authorImage';
import { EditorImageNodeView } from '../images/EditorImageNodeView';
import { type AuthorImageAttributes, changeImage, readFigureAttrs } from '../images/imageAttributes';
import { insertBlock } from './insertBlock';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    authorImage: {
      insertAuthorImage: (attributes: Partial<AuthorImageAttributes>) => ReturnType;
      /** Changes the selected image; its text wrapping always fits its alignment. */
      updateAuthorImage: (attributes: Partial<AuthorImageAttributes>) => ReturnType;
      removeAuthorImageCommentById: (commentId: string) => ReturnType;
    };
  }
}

const DEFAULTS: AuthorImageAttributes = {
  mediaId: null,
  filePath: '',
  alt: '',
  caption: '',
  align: 'center',
  widthPercent: 100,
  wrap: 'none',
  commentId: null,
};

export function getSelectedAuthorImage(editor: Editor): AuthorImageAttributes | null {
  const { selection } = editor.state;
  const isImage = selection instanceof NodeSelection && selection.node.type.name === 'authorImage';
  return isImage ? (selection.node.attrs as AuthorImageAttributes) : null;
}

export const AuthorImage = Node.create({
  name: 'authorImage',
  group: 'block',
  atom: true,
  draggable: true,
  selectable: true,
  addAttributes: () =>
    Object.fromEntries(
      Object.entries(DEFAULTS).map(([name, fallback]) => [
        name,
        {
          default: fallback,
          parseHTML: (figure: HTMLElement) => readFigureAttrs(figure)[name as keyof AuthorImageAttributes],
        },
      ]),
    ),
  parseHTML: () => [{ tag: 'figure[data-author-image]' }],
  renderHTML({ node }) {
    const image = node.attrs as AuthorImageAttributes;
    const wrap = normalizeImageWrap(image.wrap, image.align);
    return [
      'figure',
      {
        'data-author-image': '',
        'data-media-id': image.mediaId,
        'data-file-path': image.filePath,
        'data-align': image.align,
        'data-wrap': wrap,
        'data-width-percent': image.widthPercent,
        'data-comment-id': image.commentId,
        class: getAuthorImageBlockClassName(image.align, wrap),
        style: getAuthorImageWidthStyle(image.align, image.widthPercent),
      },
      ['img', { src: image.filePath, alt: image.alt, style: AUTHOR_IMAGE_INNER_STYLE }],
      ['figcaption', image.caption],
    ];
  },
  addNodeView: () =>
    ReactNodeViewRenderer(EditorImageNodeView, {
      attrs: ({ node: { attrs } }) => {
        const wrap = normalizeImageWrap(attrs.wrap, attrs.align);
        const width = getAuthorImageWidthStyle(attrs.align, attrs.widthPercent);
        return {
          'data-node-align': attrs.align || 'center',
          'data-node-wrap': wrap,
          'data-width-percent': width ? width.replace(/\D/g, '') : '100',
          style: wrap === 'text' ? `${width}; max-width: 100%;` : '',
        };
      },
    }),
  addCommands() {
    return {
      insertAuthorImage: (given) => {
        const image = { ...DEFAULTS, ...given };
        return insertBlock(() =>
          this.type.create({ ...image, wrap: normalizeImageWrap(image.wrap, image.align) }),
        );
      },
      updateAuthorImage:
        (changes) =>
        ({ tr, dispatch }) => {
          const { selection } = tr;
          if (!(selection instanceof NodeSelection) || selection.node.type !== this.type) return false;
          const { align, wrap } = { ...selection.node.attrs, ...changes } as AuthorImageAttributes;
          if (dispatch)
            changeImage(tr, selection.from, { ...changes, wrap: normalizeImageWrap(wrap, align) });
          return true;
        },
      removeAuthorImageCommentById:
        (commentId) =>
        ({ tr, dispatch }) => {
          let isFound = false;
          tr.doc.descendants((node, position) => {
            if (node.type !== this.type || node.attrs.commentId !== commentId) return;
            isFound = true;
            if (dispatch) tr.setNodeAttribute(position, 'commentId', null);
          });
          return isFound;
        },
    };
  },
});
