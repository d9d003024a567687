/** Everything between white space counts as a word, even a single dash. */
export function countWords(text: string): number {
  return text.match(/\S+/g)?.length ?? 0;
}
