export interface Sentence {
  text: string;
  /** It has a closing mark; only the last one of a text may lack it. */
  isClosed: boolean;
}

/** One pass over the marks: a pattern for whole sentences would take minutes on a long text without any. */
export function cutSentences(source: string): Sentence[] {
  const text = cutParagraphs(source).join('\n\n');
  const sentences: Sentence[] = [];
  let start = 0;
  const cut = (end: number, isClosed: boolean) => {
    const sentence = text.slice(start, end).trim();
    if (sentence !== '') sentences.push({ text: sentence, isClosed });
  };
  // A closing quotation mark belongs to what was said, and a Greek question ends with the sign of a semicolon.
  for (const { 0: marks, index } of text.matchAll(/(?:[.!?]+|(?<=\p{Script=Greek});)["'”’»)]*/gu)) {
    const end = index + marks.length;
    if (index > start) cut(end, true);
    start = end;
  }
  cut(text.length, false);
  return sentences;
}

/** Without the signs that stand between two scenes: they would count as words of the sentence behind them. */
export const cutParagraphs = (text: string): string[] =>
  text
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => /[\p{L}\p{N}]/u.test(paragraph));
