/** A passage of a plain text. */
export interface Passage {
  from: number;
  to: number;
  text: string;
}

export interface Sentence extends Passage {
  /** It has a closing mark; only the last one of a text may lack it. */
  isClosed: boolean;
}

/** One pass over the marks: a pattern for whole sentences would take minutes on a long text without any. */
export function cutSentences(text: string): Sentence[] {
  const sentences: Sentence[] = [];
  let start = 0;
  const cut = (end: number, isClosed: boolean) => {
    const sentence = trimmed(text, start, end);
    if (sentence.text !== '') sentences.push({ ...sentence, isClosed });
  };
  // A closing quotation mark belongs to what was said.
  for (const { 0: marks, index } of text.matchAll(/[.!?]+["'”’»)]*/g)) {
    const end = index + marks.length;
    if (index > start) cut(end, true);
    start = end;
  }
  cut(text.length, false);
  return sentences;
}

export function cutParagraphs(text: string): Passage[] {
  const paragraphs: Passage[] = [];
  let start = 0;
  for (const { 0: gap, index } of text.matchAll(/\n{2,}|$/g)) {
    paragraphs.push(trimmed(text, start, index));
    start = index + gap.length;
  }
  return paragraphs.filter((paragraph) => paragraph.text !== '');
}

function trimmed(text: string, start: number, end: number): Passage {
  const piece = text.slice(start, end);
  const words = piece.trim();
  const from = start + piece.length - piece.trimStart().length;
  return { from, to: from + words.length, text: words };
}
