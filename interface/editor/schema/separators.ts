import { Extension, getNodeType, InputRule } from '@tiptap/core';
import type { ResolvedPos, Schema } from '@tiptap/pm/model';
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import {
  getEditorSceneBreakClassName,
  getEditorSceneBreakText,
  isEditorSceneBreakLike,
  isEditorSceneBreakStyle,
  type LineSeparatorStyle,
  parseEditorLineSeparatorStyle,
  resolveEditorSceneBreakStyle,
  type SceneBreakStyle,
} from '../../../shared/text/sceneBreaks';
import { insertBlock } from './insertBlock';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    editorSeparators: {
      insertSeparator: (style: LineSeparatorStyle) => ReturnType;
      insertSceneBreak: (style?: SceneBreakStyle) => ReturnType;
    };
  }
}

const storedParagraph = (element: HTMLElement) => ({
  className: element.className,
  dataSceneBreak: element.getAttribute('data-scene-break'),
  dataSceneBreakStyle: element.getAttribute('data-scene-break-style'),
  text: element.textContent,
});

const sceneBreakAttributes = (style: SceneBreakStyle) => ({
  'data-scene-break': 'true',
  'data-scene-break-style': style,
  class: getEditorSceneBreakClassName(style),
});

export const EditorSeparators = Extension.create({
  name: 'editorSeparators',
  addGlobalAttributes: () => [
    {
      types: ['horizontalRule'],
      attributes: {
        separatorStyle: {
          default: 'line',
          parseHTML: (element) => parseEditorLineSeparatorStyle(element.getAttribute('data-separator')),
          renderHTML: ({ separatorStyle }) =>
            separatorStyle === 'line' ? {} : { 'data-separator': separatorStyle },
        },
      },
    },
    {
      types: ['paragraph'],
      attributes: {
        sceneBreak: {
          default: false,
          keepOnSplit: false,
          parseHTML: (element) => isEditorSceneBreakLike(storedParagraph(element)),
          renderHTML: ({ sceneBreak, sceneBreakStyle }) =>
            sceneBreak
              ? sceneBreakAttributes(isEditorSceneBreakStyle(sceneBreakStyle) ? sceneBreakStyle : 'strike')
              : {},
        },
        sceneBreakStyle: {
          default: null,
          keepOnSplit: false,
          parseHTML: (element) => resolveEditorSceneBreakStyle(storedParagraph(element)),
          renderHTML: () => ({}),
        },
      },
    },
  ],
  addInputRules: () => [typedSceneBreak],
  addCommands: () => ({
    insertSeparator: (style) => (props) => {
      const { tr, state } = props;
      tr.setSelection(Selection.near(state.selection.$from));
      return insertBlock(() => getNodeType('horizontalRule', state.schema).create({ separatorStyle: style }))(
        props,
      );
    },
    insertSceneBreak:
      (style) =>
      ({ tr, state, dispatch }) => {
        if (dispatch) insertSceneBreak(tr, state.schema, isEditorSceneBreakStyle(style) ? style : 'strike');
        return true;
      },
  }),
});

/** Typing "* * *" inserts a scene break. Its first "* " has already begun a bullet list, which is replaced. */
const typedSceneBreak = new InputRule({
  find: /^\* \*$/,
  handler: ({ state: { tr, selection, schema } }) => {
    const { $from } = selection;
    const list = $from.depth > 2 ? $from.node(-2) : null;
    if (list?.type.name !== 'bulletList' || list.childCount > 1 || $from.node(-1).childCount > 1) return null;
    const start = $from.before(-2);
    const sceneBreak = createSceneBreak(schema, 'asterisk');
    const behind = $from.parent.cut($from.parentOffset);
    tr.replaceWith(start, start + list.nodeSize, behind.childCount > 0 ? [sceneBreak, behind] : sceneBreak);
    tr.setSelection(
      Selection.near(tr.doc.resolve(start + 1 + getEditorSceneBreakText('asterisk').length), -1),
    );
  },
});

const createSceneBreak = (schema: Schema, sceneBreakStyle: SceneBreakStyle) =>
  getNodeType('paragraph', schema).create(
    { sceneBreak: true, sceneBreakStyle },
    schema.text(getEditorSceneBreakText(sceneBreakStyle)),
  );

/** Inserts a scene break at the start of the selection, and after it an empty paragraph for the caret. */
function insertSceneBreak(tr: Transaction, schema: Schema, sceneBreakStyle: SceneBreakStyle) {
  const { $from } = tr.selection;
  const sceneBreak = createSceneBreak(schema, sceneBreakStyle);
  const [from, to] = makeRoom(tr, $from);
  tr.replaceWith(from, to, [sceneBreak, getNodeType('paragraph', schema).create()]);
  tr.setSelection(TextSelection.create(tr.doc, from + sceneBreak.nodeSize + 1)).scrollIntoView();
}

/** Returns the range for a new block: an empty paragraph, or an empty range. Splits a paragraph that has text there. */
function makeRoom(tr: Transaction, $at: ResolvedPos): [from: number, to: number] {
  if (!$at.parent.isTextblock) return [$at.pos, $at.pos];
  if ($at.parent.content.size === 0) return [$at.before(), $at.after()];
  if ($at.parentOffset === 0) return [$at.before(), $at.before()];
  if ($at.parentOffset < $at.parent.content.size) tr.split($at.pos);
  return [$at.pos + 1, $at.pos + 1];
}
