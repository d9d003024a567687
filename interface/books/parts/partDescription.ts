/** Converts a part's stored description to plain text for editing, with a blank line between paragraphs. */
export function partDescriptionFromHtml(html: string | null | undefined): string {
  const { body } = new DOMParser().parseFromString(html ?? '', 'text/html');
  for (const lineBreak of body.querySelectorAll('br')) lineBreak.replaceWith('\n');
  for (const paragraph of body.querySelectorAll('p')) paragraph.append('\n\n');
  return (body.textContent ?? '').trim();
}
