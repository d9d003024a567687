/** Parses headings, lists, bold and italic in AI answers. All other Markdown stays as the model wrote it. */

export interface Run {
  text: string;
  mark?: 'bold' | 'italic';
}

export type Block = { kind: 'paragraph' | 'heading'; text: string } | { kind: 'list'; items: string[] };

export const inlineRuns = (text: string): Run[] =>
  text.split(/(\*\*[^*]+\*\*|\*[^*]+\*)/).flatMap((part, index): Run[] => {
    if (index % 2 === 0) return part ? [{ text: part }] : [];
    return part.startsWith('**')
      ? [{ text: part.slice(2, -2), mark: 'bold' }]
      : [{ text: part.slice(1, -1), mark: 'italic' }];
  });

export function markdownBlocks(body: string): Block[] {
  const blocks: Block[] = [];
  /** The block that the next line may continue; null after a blank line or a heading. */
  let open: Block | null = null;
  const begin = (block: Block) => {
    blocks.push(block);
    open = block;
  };
  for (const line of body.split('\n').map((text) => text.trim())) {
    const item = line.match(/^[-*]\s+(.*)$/)?.[1];
    const heading = line.match(/^#{1,6}\s+(.*)$/)?.[1];
    const current = open as Block | null;
    if (line === '') open = null;
    else if (item !== undefined) {
      if (current?.kind === 'list') current.items.push(item);
      else begin({ kind: 'list', items: [item] });
    } else if (heading !== undefined) {
      begin({ kind: 'heading', text: heading });
      open = null;
    } else if (current?.kind === 'paragraph') current.text += ` ${line}`;
    else begin({ kind: 'paragraph', text: line });
  }
  return blocks;
}
