import { type CSSProperties, type DragEvent, type KeyboardEvent, memo, useRef, useState } from 'react';
import type { MediaAssetRecord, TimelineEventRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { classes, List, Row, tooltip } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields';
import records from '../records/records.module.css';
import { useProgressiveRows } from '../records/StoryListTab';
import styles from './timeline.module.css';

interface TimelineListProps {
  events: readonly TimelineEventRecord[];
  /** undefined until the images are loaded. */
  mediaAssets: readonly MediaAssetRecord[] | undefined;
  selectedId: string | null;
  onSelect(id: string): void;
  /** Moves an event right before another one. */
  onReorder(id: string, beforeId: string): void;
}

const idOf = ({ target }: { target: EventTarget }) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-id]')?.dataset.id : undefined;

/** The events in the author's order, which drag and drop changes, or Alt with an arrow key. */
export function TimelineList({ events, mediaAssets, selectedId, onSelect, onReorder }: TimelineListProps) {
  const { overId, handlers } = useRowDragging(events, onReorder);
  return (
    <div className={styles.list} {...handlers}>
      <List className={classes(records.rows, styles.rows)}>
        {useProgressiveRows(events).map(({ id, title, eventDate, color, imageMediaId }) => (
          <EventRow
            key={id}
            {...{ id, title, eventDate, color, onSelect }}
            imageMediaId={mediaAssets ? imageMediaId : null}
            mediaAssets={mediaAssets}
            isSelected={id === selectedId}
            isOver={id === overId}
          />
        ))}
      </List>
    </div>
  );
}

function useRowDragging(events: readonly TimelineEventRecord[], onReorder: TimelineListProps['onReorder']) {
  const dragged = useRef<string | null>(null);
  const [overId, setOverId] = useState<string | null>(null);
  const end = () => {
    dragged.current = null;
    setOverId(null);
  };
  return {
    /** The row under the pointer: the dragged event would land right before it. */
    overId,
    handlers: {
      onDragStart(event: DragEvent) {
        dragged.current = idOf(event) ?? null;
        event.dataTransfer.effectAllowed = 'move';
      },
      onDragOver(event: DragEvent) {
        const id = idOf(event);
        if (!dragged.current || !id) return setOverId(null);
        event.preventDefault();
        setOverId(id === dragged.current ? null : id);
      },
      onDrop(event: DragEvent) {
        const id = idOf(event);
        if (dragged.current && id && id !== dragged.current) onReorder(dragged.current, id);
        end();
      },
      onDragEnd: end,
      onKeyDown(event: KeyboardEvent<HTMLElement>) {
        const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
        if (!event.altKey || !step) return;
        event.preventDefault();
        const at = events.findIndex(({ id }) => id === idOf(event));
        const [moved, neighbour] = [events[at], events[at + step]];
        if (!moved || !neighbour) return;
        if (step < 0) onReorder(moved.id, neighbour.id);
        else onReorder(neighbour.id, moved.id);
        // Restores the focus, which the row loses when React moves its element.
        const row = event.target as HTMLElement;
        requestAnimationFrame(() => row.focus());
      },
    },
  };
}

/** Memoized, because there may be thousands of rows. */
const EventRow = memo(function EventRow({
  id,
  title,
  eventDate,
  color,
  imageMediaId,
  mediaAssets,
  isSelected,
  isOver,
  onSelect,
}: Pick<TimelineEventRecord, 'id' | 'title' | 'eventDate' | 'color' | 'imageMediaId'> &
  Pick<TimelineListProps, 'mediaAssets' | 'onSelect'> & { isSelected: boolean; isOver: boolean }) {
  const t = useTranslation();
  return (
    <Row
      draggable
      data-id={id}
      data-over={isOver || undefined}
      {...tooltip(title)}
      className={styles.row}
      current={isSelected}
      button={{ 'aria-current': undefined, 'aria-pressed': isSelected }}
      start={
        <>
          <i className={styles.grip} />
          <i className={styles.dot} style={{ '--tone': color || undefined } as CSSProperties} />
        </>
      }
      detail={eventDate || t('storyBible.shared.noDateSet')}
      end={
        imageMediaId && (
          <StoryBibleEntityAvatar
            {...{ color, mediaAssets }}
            name={title}
            portraitMediaId={imageMediaId}
            shape="rounded"
            size={28}
          />
        )
      }
      onClick={() => onSelect(id)}
    >
      {title}
    </Row>
  );
});
