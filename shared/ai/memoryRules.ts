const LONGEST_CONTENT = 700;

/** Puts a fact for the AI's memory on one line, and cuts it off at `maxLength`. */
export function normalizeAIMemoryContent(content: unknown, maxLength = LONGEST_CONTENT): string {
  const line = typeof content === 'string' ? content.replace(/\s+/g, ' ').trim() : '';
  return line.slice(0, maxLength).trimEnd();
}
