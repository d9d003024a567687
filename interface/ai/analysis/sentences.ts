export interface Sentence {
  text: string;
  /** Whether the sentence ends with a punctuation mark. Only the last sentence of a text may have none. */
  isClosed: boolean;
}

/** Searches for punctuation marks. A pattern for whole sentences would take minutes on a long text without any. */
export function cutSentences(source: string): Sentence[] {
  const text = cutParagraphs(source).join('\n\n');
  const sentences: Sentence[] = [];
  let start = 0;
  const cut = (end: number, isClosed: boolean) => {
    const sentence = text.slice(start, end).trim();
    if (sentence !== '') sentences.push({ text: sentence, isClosed });
  };
  // A closing quotation mark belongs to the sentence before it. The Greek question mark is a semicolon.
  for (const { 0: marks, index } of text.matchAll(/(?:[.!?]+|(?<=\p{Script=Greek});)["'”’»)]*/gu)) {
    const end = index + marks.length;
    if (index > start) cut(end, true);
    start = end;
  }
  cut(text.length, false);
  return sentences;
}

/** Omits scene separators such as "* * *", which would count as words of the next sentence. */
export const cutParagraphs = (text: string): string[] =>
  text
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => /[\p{L}\p{N}]/u.test(paragraph));
