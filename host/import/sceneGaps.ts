export const hasWords = (text: string): boolean => /[\p{L}\p{N}]/u.test(text);

/** Keeps blank lines only between paragraphs and if they are rare: then they separate scenes, not all paragraphs. */
export function withSceneGaps<Block>(
  blocks: readonly Block[],
  isBlank: (block: Block) => boolean,
  isProse: (block: Block) => boolean,
): Block[] {
  const isProseAt = (at: number) => blocks[at] !== undefined && isProse(blocks[at]);
  const isGap = (block: Block, at: number) => isBlank(block) && isProseAt(at - 1) && isProseAt(at + 1);
  const isRare = blocks.filter(isGap).length * 3 < blocks.filter(isProse).length;
  return blocks.filter((block, at) => !isBlank(block) || (isRare && isGap(block, at)));
}
