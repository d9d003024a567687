const ENTITIES: Record<string, string> = {
  '&nbsp;': ' ',
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
};

/** Replaces tags in HTML. Skips the text after the last ">", which has none: with many "<", a search would be slow. */
export function replaceTags(html: string, tag: RegExp, text: string): string {
  const end = html.lastIndexOf('>') + 1;
  return html.slice(0, end).replace(tag, text) + html.slice(end);
}

const TAGS: [tag: RegExp, text: string][] = [
  [/<br\b[^>]*>/gi, '\n'],
  [/<\/(?:p|h[1-6])\s*>/gi, '\n\n'],
  [/<li\b[^>]*>/gi, '\n- '],
  // Inline elements are removed without a space, because they may be within a word, as a bold first letter.
  [/<\/?(?:a|abbr|b|code|del|em|i|ins|mark|s|small|span|strike|strong|sub|sup|u)\b[^>]*>/gi, ''],
  [/<[^>]*>/g, ' '],
];

/** Converts a document's HTML to plain text, for searching, excerpts and AI prompts. */
export const htmlToText = (html: string): string =>
  TAGS.reduce((text, [tag, written]) => replaceTags(text, tag, written), html)
    // All entities in one pass: "&amp;lt;" must become "&lt;", not "<".
    .replace(/&(?:nbsp|amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity] ?? entity)
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
