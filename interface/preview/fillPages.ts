import type { PrintLayout } from '../../shared/books/bookMatter';
import { splitOversizedBlock } from './cut';
import type { MeasuringPage } from './measure';
import { serialize } from './paragraphs';
import type { YieldIfDue } from './slices';

interface Filling {
  measuring: MeasuringPage;
  yieldIfDue: YieldIfDue;
}

/** Layouts that always take exactly one page. */
const WHOLE_PAGES: readonly PrintLayout[] = ['cover', 'blank', 'full_page_image'];

/** Puts as many blocks onto each page as fit, and returns the HTML of each page. */
export async function fillPages(
  content: DocumentFragment,
  layout: PrintLayout,
  filling: Filling,
): Promise<string[]> {
  if (WHOLE_PAGES.includes(layout)) return [serialize(content)];
  const blocks = layout === 'part' ? partBlocks(content, filling.measuring) : [...content.children];
  const pages: string[] = [];
  for (const stretch of betweenPageBreaks(blocks)) pages.push(...(await fillStretch(stretch, filling)));
  return pages;
}

function betweenPageBreaks(blocks: readonly Element[]): Element[][] {
  const stretches: Element[][] = [[]];
  for (const block of blocks) {
    if (block.matches('.publication-page-break')) stretches.push([]);
    else stretches.at(-1)?.push(block);
  }
  return stretches;
}

/** Blocks are measured in batches of this size, which is usually more than a page holds. */
const MEASURED_AT_ONCE = 32;

async function fillStretch(
  blocks: readonly Element[],
  { measuring, yieldIfDue }: Filling,
): Promise<string[]> {
  const { root, fits, countFitting } = measuring;
  const pages: string[] = [];
  const turn = (page: readonly Element[]) => {
    pages.push(page.map(({ outerHTML }) => outerHTML).join(''));
    for (const block of page) block.remove();
  };
  root.replaceChildren();
  let taken = 0;
  while (taken < blocks.length || root.firstElementChild) {
    await yieldIfDue();
    const count = countFitting();
    if (count === root.childElementCount && taken < blocks.length) {
      root.append(...blocks.slice(taken, taken + MEASURED_AT_ONCE));
      taken += MEASURED_AT_ONCE;
      continue;
    }
    const [first, ...others] = root.children;
    if (count > 0 || !first) {
      turn([...root.children].slice(0, count));
      continue;
    }
    let last: Element | null = null;
    for (const part of splitOversizedBlock(first, fits)) {
      if (last) {
        turn([last]);
        await yieldIfDue();
      }
      last = part;
    }
    // The end of a split block stays in `root` and shares its page with the next blocks, unless it is too long itself.
    if (last && !fits(last)) turn([last]);
    root.append(...others);
  }
  return pages;
}

/** The blocks that open a part of the book. A description too long for one page becomes ordinary paragraphs. */
function partBlocks(content: DocumentFragment, { fits }: MeasuringPage): Element[] {
  const blocks = [...content.children];
  const [opener] = blocks;
  const description = opener?.querySelector('.print-part-description');
  if (!opener || !description || fits(opener)) return blocks;
  description.remove();
  opener.classList.add('print-part-opener--continues');
  const paragraphs = [...description.children];
  for (const paragraph of paragraphs) paragraph.classList.add('print-part-text');
  return [opener, ...paragraphs];
}
