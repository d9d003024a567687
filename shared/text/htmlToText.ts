const ENTITIES: Record<string, string> = {
  '&nbsp;': ' ',
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
};

/** Behind the last ">" ends no tag: from each "<" there, the pattern would look for its end through all the rest. */
export function replaceTags(html: string, tag: RegExp, text: string): string {
  const end = html.lastIndexOf('>') + 1;
  return html.slice(0, end).replace(tag, text) + html.slice(end);
}

const TAGS: [tag: RegExp, text: string][] = [
  [/<br\b[^>]*>/gi, '\n'],
  [/<\/(?:p|h[1-6])\s*>/gi, '\n\n'],
  [/<li\b[^>]*>/gi, '\n- '],
  // They stand inside words: a bold first letter is no word of its own.
  [/<\/?(?:a|abbr|b|code|del|em|i|ins|mark|s|small|span|strike|strong|sub|sup|u)\b[^>]*>/gi, ''],
  [/<[^>]*>/g, ' '],
];

/** Document HTML as plain text: for searching, counting and for whoever reads no marks. */
export const htmlToText = (html: string): string =>
  TAGS.reduce((text, [tag, written]) => replaceTags(text, tag, written), html)
    // One pass: "&amp;lt;" is the text "&lt;", not a bracket.
    .replace(/&(?:nbsp|amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity] ?? entity)
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
