import type { PreviewPreset } from '../../shared/publication/presets';
import { getDrawnTextArea, getScaledPreviewTypography } from './geometry';
import './surface.css';

/** A page that nobody sees, to find out how much fits onto one. */
export interface MeasuringPage {
  root: HTMLElement;
  /** Whether a block alone fits onto a page. It stays in the root. */
  fits: (block: Element) => boolean;
  /** How many of the blocks in the root fit onto a page. */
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

  // Laid out when it is asked for its sizes and never drawn: frames in between pass it by.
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
      // Measuring a block that has only grown is cheap as long as it stays where it is.
      if (root.firstChild !== block || root.childNodes.length !== 1) root.replaceChildren(block);
      return countFitting(root, height) === 1;
    },
    countFitting: () => countFitting(root, height),
    remove: () => box.remove(),
  };
}

/** No block keeps more distance from the next one. */
const LARGEST_MARGIN_PX = 30;

/** One look at the edges of many blocks: laying them out one by one would take ten times as long. */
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

/** Text measured before its font has arrived would be drawn longer or shorter than its page. */
export async function loadFonts(fontFamily: string): Promise<void> {
  const faces = ['400', '600', 'italic 400'].map((face) =>
    document.fonts?.load(`${face} 12px ${fontFamily}`),
  );
  await Promise.allSettled(faces);
}
