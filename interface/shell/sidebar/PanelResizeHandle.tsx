import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { classes } from '../../ui';
import styles from './PanelResizeHandle.module.css';

interface PanelResizeHandleProps {
  /** The distance moved since the last report, in pixels. */
  onDrag: (delta: number) => void;
  onDragEnd?: () => void;
  /** For a panel on the right, which grows to the left. */
  invert?: boolean;
}

/** The splitter between a sidebar and the page: dragging it resizes the sidebar. */
export function PanelResizeHandle({ onDrag, onDragEnd, invert = false }: PanelResizeHandleProps) {
  const t = useTranslation();
  const [isDragging, setIsDragging] = useState(false);
  const report = useRef({ onDrag, onDragEnd, invert });
  const end = useRef<(() => void) | null>(null);
  useEffect(() => {
    report.current = { onDrag, onDragEnd, invert };
  });
  useEffect(() => () => end.current?.(), []);

  const start = (event: MouseEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    let last = event.clientX;
    const { cursor, userSelect } = document.body.style;
    Object.assign(document.body.style, { cursor: 'col-resize', userSelect: 'none' });
    setIsDragging(true);

    const listening = new AbortController();
    end.current = () => {
      end.current = null;
      listening.abort();
      Object.assign(document.body.style, { cursor, userSelect });
      setIsDragging(false);
    };
    const onMove = ({ clientX }: globalThis.MouseEvent) => {
      const delta = clientX - last;
      last = clientX;
      if (delta !== 0) report.current.onDrag(report.current.invert ? -delta : delta);
    };
    const onRelease = () => {
      end.current?.();
      report.current.onDragEnd?.();
    };
    document.addEventListener('mousemove', onMove, listening);
    document.addEventListener('mouseup', onRelease, listening);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: `<hr>` is a line between paragraphs, not a splitter
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={t('editor.resizeHandle.ariaLabel')}
      onMouseDown={start}
      className={classes(styles.handle, invert && styles.inverted, isDragging && styles.dragging)}
    />
  );
}
