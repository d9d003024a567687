import type { Editor } from '@tiptap/core';
import { Selection, type Transaction } from '@tiptap/pm/state';
import { type RefObject, useLayoutEffect } from 'react';

const STORAGE_KEY = 'lorewick.editor.places';
const KEPT_DOCUMENTS = 100;

/** The caret, and how far the page is scrolled. */
type Place = [caret: number, top: number];

/** By document id, the one written last at the end. */
const places = readPlaces();

function readPlaces(): Map<string, Place> {
  try {
    return new Map(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]'));
  } catch {
    return new Map();
  }
}

function storePlaces(): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify([...places].slice(-KEPT_DOCUMENTS)));
  } catch {
    // Storage is full or switched off: the places last until the window closes.
  }
}

function setCaret({ state, view }: Editor, caret: number): void {
  const place = state.doc.resolve(Math.min(caret, state.doc.content.size));
  const selection = Selection.findFrom(place, -1, true) ?? Selection.findFrom(place, 1, true);
  if (selection) view.dispatch(state.tr.setSelection(selection));
}

/** Whoever comes back to a text, from a look at a character or the next morning, goes on where he was. */
export function useWritingPlace(
  page: RefObject<HTMLElement | null>,
  editor: Editor | null,
  documentId: string | undefined,
): void {
  useLayoutEffect(() => {
    const main = page.current?.closest('main');
    if (!documentId || !editor || !main) return;
    const [caret, top] = places.get(documentId) ?? [null, 0];
    if (caret !== null) setCaret(editor, caret);
    main.scrollTop = top;

    const keep = () => {
      places.delete(documentId);
      places.set(documentId, [editor.state.selection.head, main.scrollTop]);
    };
    // Another text in the same editor comes without either.
    const keepCaret = ({ transaction }: { transaction: Transaction }) => {
      if (transaction.selectionSet || transaction.docChanged) keep();
    };
    editor.on('transaction', keepCaret);
    main.addEventListener('scroll', keep, { passive: true });
    window.addEventListener('pagehide', storePlaces);
    return () => {
      editor.off('transaction', keepCaret);
      main.removeEventListener('scroll', keep);
      window.removeEventListener('pagehide', storePlaces);
      storePlaces();
    };
  }, [page, editor, documentId]);
}
