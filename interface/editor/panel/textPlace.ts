import type { Editor } from '@tiptap/core';
import { Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/** Paragraphs get their true height only once they come near the view, and push the line away again. */
const FRAMES_TO_SETTLE = 5;

const LINE_PX = 32;

/** A line that the eye is on, and how far below the page's upper edge it stands. */
interface Line {
  position: number;
  top: number;
}

const pageOf = ({ dom }: EditorView): HTMLElement | null => dom.closest('main');

/** The line that is written, or the one in the middle where the author reads. */
export function lineInSight(view: EditorView): Line | null {
  const page = pageOf(view);
  if (!page) return null;
  const { top, bottom } = page.getBoundingClientRect();
  const topOf = (position: number) => view.coordsAtPos(position).top;
  const caret = view.state.selection.head;
  const isWritten = topOf(caret) > top && topOf(caret) < bottom;
  const text = view.dom.getBoundingClientRect();
  const middle = Math.min(Math.max((top + bottom) / 2, text.top + 1), text.bottom - 1);
  const position = isWritten ? caret : view.posAtCoords({ left: text.left + 1, top: middle })?.pos;
  return position === undefined ? null : { position, top: topOf(position) - top };
}

/** Scrolls the page until the line stands where it stood. */
export function bringLine(view: EditorView, { position, top }: Line): void {
  const page = pageOf(view);
  if (page && !view.isDestroyed)
    page.scrollTop += view.coordsAtPos(position).top - page.getBoundingClientRect().top - top;
}

/** Where an author has left a text. */
export interface TextPlace {
  /** Null when he has only read it. */
  caret: number | null;
  line: Line | null;
}

export function readPlace({ state, view }: Editor, isStaying: boolean): TextPlace {
  const { selection, doc } = state;
  const line = lineInSight(view);
  if (selection.eq(Selection.atStart(doc))) return { caret: null, line };
  const caret = selection.head;
  if (isStaying) return { caret, line };
  // Whoever went up to the title or the arrows beside it has left the text at his caret.
  const isAtHead = view.dom.getBoundingClientRect().top > (pageOf(view)?.getBoundingClientRect().top ?? 0);
  return { caret, line: isAtHead && line?.position !== caret ? { position: caret, top: Infinity } : line };
}

/** The text may have become shorter meanwhile, and the window smaller. Whoever leads elsewhere in it comes first. */
export function showPlace({ view }: Editor, { caret, line }: TextPlace): void {
  const { doc, tr } = view.state;
  const inside = (position: number) => Math.min(position, doc.content.size);
  if (caret !== null) {
    const $caret = doc.resolve(inside(caret));
    view.dispatch(tr.setSelection(TextSelection.between($caret, $caret)));
  }
  const { selection } = view.state;
  const page = pageOf(view);
  if (!line || !page) return;
  const isInView = line.top < page.clientHeight - LINE_PX;
  const place = { position: inside(line.position), top: isInView ? line.top : page.clientHeight / 2 };
  const settle = (frames: number) => {
    if (view.isDestroyed || view.state.doc !== doc || view.state.selection !== selection) return;
    bringLine(view, place);
    if (frames > 0) requestAnimationFrame(() => settle(frames - 1));
  };
  settle(FRAMES_TO_SETTLE);
}
