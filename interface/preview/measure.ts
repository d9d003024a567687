import type { PreviewPreset } from '../../shared/publication/presets';
import { getDrawnTextArea, getScaledPreviewTypography } from './geometry';
import './surface.css';

/** A hidden page, to measure how much fits onto one. */
export interface MeasuringPage {
  root: HTMLElement;
  /** Whether a block alone fits onto a page. Replaces the content of `root` with this block. */
  fits: (block: Element) => boolean;
  /** How many of the blocks in `root` fit onto a page. */
  countFitting: () => number;
  remove: () => void;
}

export function createMeasuringPage(
  preset: PreviewPreset,
  fontFamily: string,
  hasFullBleedImages: boolean,
): MeasuringPage {
  const { width, height } = getDrawnTextArea(preset);
  const { fontSize, lineHeight } = getScaledPreviewTypography(preset);
  const root = document.createElement('div');
  root.className = 'prose-preview prose-preview--print';
  root.classList.toggle('preview-images-full-bleed', hasFullBleedImages);
  Object.assign(root.style, { display: 'flow-root', width: `${width}px`, fontFamily, fontSize, lineHeight });
  root.style.setProperty('--text-height', `${height}px`);

  // With `content-visibility: hidden`, the browser lays the page out only when it is measured, and never paints it.
  const box = document.createElement('div');
  box.setAttribute('aria-hidden', 'true');
  box.style.cssText =
    'position: fixed; top: 0; left: -10000px; width: 1000px; height: 1000px; content-visibility: hidden;' +
    'pointer-events: none';
  box.append(root);
  document.body.append(box);

  return {
    root,
    fits: (block) => {
      // A block that is already in `root` stays in place: after a small change, its new layout is cheap.
      if (root.firstChild !== block || root.childNodes.length !== 1) root.replaceChildren(block);
      return countFitting(root, height) === 1;
    },
    countFitting: () => countFitting(root, height),
    remove: () => box.remove(),
  };
}

/** No block has a larger bottom margin, so the actual one is only read near the end of the page. */
const LARGEST_MARGIN_PX = 30;

/** Measures many blocks after a single layout: adding them one by one would take ten times as long. */
function countFitting(root: HTMLElement, height: number): number {
  const { top } = root.getBoundingClientRect();
  const blocks = [...root.children];
  const firstBeyond = blocks.findIndex((block) => {
    const bottom = block.getBoundingClientRect().bottom - top;
    if (bottom + LARGEST_MARGIN_PX <= height) return false;
    return Math.round(bottom + Number.parseFloat(getComputedStyle(block).marginBottom || '0')) > height;
  });
  return firstBeyond < 0 ? blocks.length : firstBeyond;
}

/** Must be awaited before measuring: the fallback font would give other line breaks and page breaks. */
export async function loadFonts(fontFamily: string): Promise<void> {
  const faces = ['400', '600', 'italic 400'].map((face) =>
    document.fonts?.load(`${face} 12px ${fontFamily}`),
  );
  await Promise.allSettled(faces);
}
