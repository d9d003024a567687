const LONGEST_CONTENT = 700;

/** A remembered fact in one line. Both halves ask it, so that the author sees what will be stored. */
export function normalizeAIMemoryContent(content: unknown, maxLength = LONGEST_CONTENT): string {
  const line = typeof content === 'string' ? content.replace(/\s+/g, ' ').trim() : '';
  return line.slice(0, maxLength).trimEnd();
}
