import { type Editor, getMarkAttributes, Mark } from '@tiptap/core';
import { type EditorColorId, isEditorColorId } from '../../../shared/text/editorColors';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    editorColors: {
      /** Colours the selection, or the whole block around a bare cursor; null takes the colour away. */
      setEditorTextColor: (colorId: EditorColorId | null) => ReturnType;
      setEditorHighlightColor: (colorId: EditorColorId | null) => ReturnType;
    };
  }
}

type ColorMarkName = 'editorTextColor' | 'editorHighlightColor';

/** What a colour is applied to: the selection, else the text of the block that holds the cursor. */
function getApplicableTextRange({ state }: Pick<Editor, 'state'>): { from: number; to: number } {
  const { empty, from, to, $from } = state.selection;
  return empty && $from.parent.isTextblock ? { from: $from.start(), to: $from.end() } : { from, to };
}

export function getActiveColorId(editor: Editor | null, markName: ColorMarkName): EditorColorId | null {
  const { colorId } = editor ? getMarkAttributes(editor.state, markName) : {};
  return isEditorColorId(colorId) ? colorId : null;
}

const colorMark = (name: ColorMarkName, attribute: string, className: string) =>
  Mark.create({
    name,
    addAttributes: () => ({
      colorId: {
        default: null,
        parseHTML: (element) => element.getAttribute(attribute),
        renderHTML: ({ colorId }) =>
          isEditorColorId(colorId)
            ? { [attribute]: colorId, class: `${className} ${className}--${colorId}` }
            : {},
      },
    }),
    parseHTML: () => [{ tag: `span[${attribute}]` }],
    renderHTML: ({ HTMLAttributes }) => ['span', HTMLAttributes, 0],
    addCommands() {
      const setColor =
        (colorId: EditorColorId | null) =>
        ({
          state,
          tr,
          dispatch,
        }: {
          state: Editor['state'];
          tr: Editor['state']['tr'];
          dispatch: unknown;
        }) => {
          if (!dispatch) return true;
          // The selection stays as it is: with the whole block selected the next key would replace it.
          const { from, to } = getApplicableTextRange({ state });
          const mark = this.type.create({ colorId });
          if (from === to) colorId ? tr.addStoredMark(mark) : tr.removeStoredMark(this.type);
          else colorId ? tr.addMark(from, to, mark) : tr.removeMark(from, to, this.type);
          return true;
        };
      return name === 'editorTextColor'
        ? { setEditorTextColor: setColor }
        : { setEditorHighlightColor: setColor };
    },
  });

export const EditorTextColor = colorMark('editorTextColor', 'data-editor-text-color', 'editor-text-color');
export const EditorHighlightColor = colorMark(
  'editorHighlightColor',
  'data-editor-highlight',
  'editor-highlight',
);
