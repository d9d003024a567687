import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react';
import { WrapText } from 'lucide-react';
import { type PointerEvent, useRef, useState } from 'react';
import {
  canImageWrapText,
  clampImageWidthPercent,
  getAuthorImageBlockClassName,
  normalizeImageWrap,
  resolveAuthorImageAlignChange,
} from '../../../shared/text/authorImage';
import { useTranslation } from '../../i18n';
import { classes, tooltip } from '../../ui';
import { imageAlignOptions } from './imageAlignments';
import { type AuthorImageAttributes, changeImage } from './imageAttributes';
import { useImageSource } from './useImageSource';

const DEFAULT_FRAME_WIDTH = 640;

/** An image in the editor, with its buttons and its resize handle. */
export function EditorImageNodeView({ editor, getPos, node, selected }: ReactNodeViewProps) {
  const t = useTranslation();
  const image = node.attrs as AuthorImageAttributes;
  const align = image.align || 'center';
  const wrap = normalizeImageWrap(image.wrap, align);
  const ownWidth = clampImageWidthPercent(image.widthPercent);
  const [draggedWidth, setDraggedWidth] = useState<number | null>(null);
  const width = align === 'full' ? 100 : (draggedWidth ?? ownWidth);

  const change = (changes: Partial<AuthorImageAttributes>, isUndoable = true) =>
    editor.commands.command(({ tr }) => {
      const position = getPos();
      if (position === undefined) return false;
      changeImage(tr, position, changes);
      if (!isUndoable) tr.setMeta('addToHistory', false);
      return true;
    });
  const { path, source, hasFailed, onError } = useImageSource(image, (filePath) =>
    change({ filePath }, false),
  );

  return (
    <NodeViewWrapper
      as="figure"
      data-author-image=""
      data-media-id={image.mediaId ?? undefined}
      data-comment-id={image.commentId ?? undefined}
      data-file-path={path || undefined}
      data-align={align}
      data-wrap={wrap}
      data-width-percent={width}
      className={classes(
        getAuthorImageBlockClassName(align, wrap),
        selected && 'is-selected',
        image.commentId && 'has-comment',
      )}
      // If text wraps around the image, its parent element has the stored width, and this width is relative to that.
      style={
        align === 'full' ? undefined : { width: `${wrap === 'text' ? (width / ownWidth) * 100 : width}%` }
      }
    >
      <div className="author-image-frame" data-image-container="" data-drag-handle="">
        {selected && editor.isEditable && (
          <div className="author-image-controls">
            {imageAlignOptions.map(({ value, icon: Icon }) => (
              <button
                key={value}
                type="button"
                aria-label={t(`editor.image.selection.align.${value}.label`)}
                aria-pressed={align === value}
                {...tooltip(t(`editor.image.selection.align.${value}.title`))}
                className={classes('author-image-align-button', align === value && 'is-active')}
                onClick={() =>
                  change(
                    resolveAuthorImageAlignChange({
                      currentAlign: align,
                      nextAlign: value,
                      currentWrap: wrap,
                      currentWidthPercent: ownWidth,
                    }),
                  )
                }
              >
                <Icon />
              </button>
            ))}
            {canImageWrapText(align) && (
              <button
                type="button"
                aria-pressed={wrap === 'none'}
                {...tooltip(t(`editor.image.selection.wrap.${wrap === 'text' ? 'title' : 'enableTitle'}`))}
                className={classes('author-image-align-button', wrap === 'none' && 'is-active')}
                onClick={() => change({ wrap: wrap === 'text' ? 'none' : 'text' })}
              >
                <WrapText />
                {t(`editor.image.selection.wrap.${wrap === 'text' ? 'label' : 'enableLabel'}`)}
              </button>
            )}
          </div>
        )}
        {source && !hasFailed ? (
          <img
            src={source}
            alt={image.alt || image.caption || t('editor.image.nodeView.altFallback')}
            draggable={false}
            onError={onError}
          />
        ) : (
          <div className="author-image-placeholder">
            {t(`editor.image.nodeView.${hasFailed ? 'unavailable' : path ? 'loading' : 'missing'}`)}
          </div>
        )}
        {selected && editor.isEditable && align !== 'full' && (
          <ResizeHandle
            label={t('editor.image.nodeView.resizeAriaLabel')}
            width={ownWidth}
            onResize={setDraggedWidth}
            onResized={(widthPercent) => widthPercent !== ownWidth && change({ widthPercent })}
          />
        )}
      </div>
      {image.caption && <figcaption>{image.caption}</figcaption>}
    </NodeViewWrapper>
  );
}

interface ResizeHandleProps {
  label: string;
  width: number;
  /** Called with the width while the handle is dragged, and with null at the end. */
  onResize: (widthPercent: number | null) => void;
  onResized: (widthPercent: number) => void;
}

function ResizeHandle({ label, width, onResize, onResized }: ResizeHandleProps) {
  const drag = useRef<{ startX: number; frameWidth: number; width: number } | null>(null);
  const start = (event: PointerEvent<HTMLButtonElement>) => {
    const frame = event.currentTarget.closest<HTMLElement>('.author-image-frame');
    event.currentTarget.setPointerCapture(event.pointerId);
    const frameWidth = frame?.offsetWidth || DEFAULT_FRAME_WIDTH;
    drag.current = { startX: event.clientX, frameWidth, width };
  };
  const move = (event: PointerEvent) => {
    if (!drag.current) return;
    const { startX, frameWidth } = drag.current;
    drag.current.width = clampImageWidthPercent(width + ((event.clientX - startX) / frameWidth) * 100);
    onResize(drag.current.width);
  };
  const end = () => {
    const final = drag.current?.width;
    drag.current = null;
    onResize(null);
    if (final !== undefined) onResized(final);
  };
  return (
    <button
      type="button"
      aria-label={label}
      className="author-image-resize-handle"
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
    />
  );
}
