import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';

export interface TextRange {
  from: number;
  to: number;
}

export interface CapturedSelection {
  text: string;
  selection: TextRange;
}

/** The selected text for the assistant to rewrite; null when there are no words in it. */
export function captureRewriteSelection({
  from,
  to,
  text,
}: TextRange & { text: string }): CapturedSelection | null {
  return from < to && text.trim() !== '' ? { text, selection: { from, to } } : null;
}

/** The text of a passage, one line for each block; empty when the passage reaches beyond the document. */
export const readText = (doc: Node, { from, to }: TextRange): string =>
  from >= 0 && from <= to && to <= doc.content.size ? doc.textBetween(from, to, '\n', '\n') : '';

export function readRewriteSelection({ state: { doc, selection } }: Editor): CapturedSelection | null {
  const { from, to } = selection;
  return captureRewriteSelection({ from, to, text: readText(doc, selection) });
}

type RewriteValidation =
  | { ok: true; selection: TextRange }
  | { ok: false; reason: 'different-document' | 'invalid-range' | 'text-changed' };

/** Whether a rewrite may still replace the passage that it was asked for. */
export function validateRewriteReplacement(rewrite: {
  activeDocumentId: string | null;
  originDocumentId: string;
  selection: TextRange;
  originalText: string;
  currentText: string;
  documentSize: number;
}): RewriteValidation {
  const { selection, originalText, currentText, documentSize } = rewrite;
  const { from, to } = selection;
  const isRange =
    Number.isInteger(from) && Number.isInteger(to) && from >= 0 && from < to && to <= documentSize;
  if (rewrite.activeDocumentId !== rewrite.originDocumentId)
    return { ok: false, reason: 'different-document' };
  if (!isRange) return { ok: false, reason: 'invalid-range' };
  if (currentText !== originalText) return { ok: false, reason: 'text-changed' };
  return { ok: true, selection };
}
