import type { PrintLayout } from '../../shared/books/bookMatter';
import { splitOversizedBlock } from './cut';
import type { MeasuringPage } from './measure';
import { serialize } from './paragraphs';
import type { Breathe } from './slices';

interface Filling {
  measuring: MeasuringPage;
  breathe: Breathe;
}

/** Nothing of them is ever moved to another page. */
const WHOLE_PAGES: readonly PrintLayout[] = ['cover', 'blank', 'full_page_image'];

/** Puts as many blocks onto each page as fit, and answers the HTML of the pages. */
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

/** More than a page holds, as a rule. */
const MEASURED_AT_ONCE = 32;

async function fillStretch(blocks: readonly Element[], { measuring, breathe }: Filling): Promise<string[]> {
  const { root, fits, countFitting } = measuring;
  const pages: string[] = [];
  const turn = (page: readonly Element[]) => {
    pages.push(page.map(({ outerHTML }) => outerHTML).join(''));
    for (const block of page) block.remove();
  };
  root.replaceChildren();
  let taken = 0;
  while (taken < blocks.length || root.firstElementChild) {
    await breathe();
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
        await breathe();
      }
      last = part;
    }
    // What no cut makes smaller has a page of its own; the end of a text shares its page with the next one.
    if (last && !fits(last)) turn([last]);
    root.append(...others);
  }
  return pages;
}

/** A part's opener, whose description goes on as text of its own where it is longer than the page. */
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
