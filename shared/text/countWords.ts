/** Words are what white space separates: a lone dash counts as one. */
export function countWords(text: string): number {
  return text.match(/\S+/g)?.length ?? 0;
}
