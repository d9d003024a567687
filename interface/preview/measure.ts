import type { PreviewPreset } from '../../shared/publication/presets';
import { getDrawnTextArea, getScaledPreviewTypography } from './geometry';
import './surface.css';

/** A page that nobody sees, to find out how much fits onto one. */
export interface MeasuringPage {
  root: HTMLElement;
  /** Whether everything in the root fits onto one page. */
  isWithinPage: () => boolean;
  remove: () => void;
}

export function createMeasuringPage(preset: PreviewPreset, fontFamily: string): MeasuringPage {
  const { width, height } = getDrawnTextArea(preset);
  const { fontSize, lineHeight } = getScaledPreviewTypography(preset);
  const root = document.createElement('div');
  root.className = 'prose-preview prose-preview--print';
  root.setAttribute('aria-hidden', 'true');
  Object.assign(root.style, {
    position: 'fixed',
    top: '0',
    left: '-10000px',
    width: `${width}px`,
    visibility: 'hidden',
    pointerEvents: 'none',
    ...{ fontFamily, fontSize, lineHeight },
  });
  root.style.setProperty('--text-height', `${height}px`);
  document.body.append(root);
  return { root, isWithinPage: () => root.scrollHeight <= height, remove: () => root.remove() };
}

/** Text measured before its font has arrived would be drawn longer or shorter than its page. */
export async function loadFonts(fontFamily: string): Promise<void> {
  const faces = ['400', '600', 'italic 400'].map((face) =>
    document.fonts?.load(`${face} 12px ${fontFamily}`),
  );
  await Promise.allSettled(faces);
}
