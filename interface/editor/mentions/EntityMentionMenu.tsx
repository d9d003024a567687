/*
 * Draws the mention entries in a portal on `document.body` and places them beside the caret. The
 * component keeps no state: entries, active index and coordinates come in as props, and hovering
 * or clicking goes out through the callbacks. Layout effects then measure the rendered menu, write
 * its position straight to the element and scroll to the active entry, before the browser paints.
 */
import { Plus } from 'lucide-react';
import { type CSSProperties, useContext, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import { useTranslation } from '../../i18n';
import { PopupLayer } from '../../ui';
import styles from './EntityMentionMenu.module.css';
import { getMentionTypeLabel } from './typeLabel';
import { MENTION_LIST_ID, mentionOptionId } from './useEntityMentionMenu';

const WINDOW_MARGIN = 8;

interface EntityMentionMenuProps {
  /**
   * Not displayed: a change of it only makes the menu scroll to the active entry again.
   */
  query: string;
  /** The menu's position in the window, below the caret's line. */
  top: number;
  left: number;
  /** The upper edge of the caret's line: without room below it, the menu opens above. */
  lineTop?: number;
  items: readonly StoryEntityMentionItem[];
  activeIndex: number;
  busy: boolean;
  emptyMessage?: string;
  onHoverIndex: (index: number) => void;
  onSelect: (item: StoryEntityMentionItem) => void;
}

/** The focus stays in the text, so `useEntityMentionMenu` handles this menu's keys. */
export function EntityMentionMenu({
  query,
  top,
  left,
  lineTop,
  items,
  activeIndex,
  busy,
  emptyMessage,
  onHoverIndex,
  onSelect,
}: EntityMentionMenuProps) {
  const t = useTranslation();
  const zIndex = useContext(PopupLayer);
  const menu = useRef<HTMLDivElement>(null);

  // Has no dependency list on purpose: the menu's height changes with its entries, so the position
  // is worked out again after each render.
  useLayoutEffect(() => {
    if (menu.current) positionMenu(menu.current, { top, left, lineTop });
  });
  // Scrolls to the active entry, also after a new query, which makes the first entry active again.
  useLayoutEffect(() => {
    // Entries are found by role, so the title above them doesn't shift the index. With an empty
    // list nothing is found and nothing scrolls.
    menu.current?.querySelectorAll('[role="option"]')[activeIndex]?.scrollIntoView?.({ block: 'nearest' });
  }, [activeIndex, query]);

  return createPortal(
    <div
      ref={menu}
      id={MENTION_LIST_ID}
      data-entity-mention-menu
      role="listbox"
      aria-label={t('editor.entityPicker.mentionMenu.title')}
      aria-busy={busy}
      tabIndex={-1}
      // Keeps the focus, and with it the caret, in the text.
      onMouseDown={(event) => event.preventDefault()}
      className={styles.menu}
      style={{ zIndex }}
    >
      <p className="caps">{t('editor.entityPicker.mentionMenu.title')}</p>
      {items.map((item, index) => (
        <button
          key={`${item.entityType} ${item.id}`}
          id={mentionOptionId(index)}
          type="button"
          role="option"
          aria-selected={index === activeIndex}
          tabIndex={-1}
          disabled={busy}
          onPointerMove={() => index !== activeIndex && onHoverIndex(index)}
          onClick={() => onSelect(item)}
          className={styles.entry}
        >
          {item.isCreate ? <Plus /> : <Dot color={item.color} />}
          <span className={styles.label}>
            {item.isCreate ? t('editor.entityPicker.create', { name: item.label }) : item.label}
          </span>
          <span className={styles.type}>{getMentionTypeLabel(item, t)}</span>
        </button>
      ))}
      {items.length === 0 && (
        <p className={styles.empty}>{emptyMessage ?? t('editor.entityPicker.mentionMenu.keepTyping')}</p>
      )}
    </div>,
    document.body,
  );
}

const Dot = ({ color }: { color?: string }) => (
  <span className={styles.dot} style={{ '--tone': color } as CSSProperties} />
);

function positionMenu(
  menu: HTMLElement,
  { top, left, lineTop }: Pick<EntityMentionMenuProps, 'top' | 'left' | 'lineTop'>,
) {
  const { offsetWidth: width, offsetHeight: height } = menu;
  // The largest `top` at which the whole menu still fits: a window 800 high and a menu 300 high
  // give 492.
  const lowest = window.innerHeight - WINDOW_MARGIN - height;
  // With `lineTop` 600 and that menu this is 294. Without `lineTop` it is negative, so the menu
  // never opens above.
  const above = (lineTop ?? 0) - 6 - height;
  // If `top` is 624 in that example, 624 > 492 and 294 >= 8, so the menu goes to 294. If neither
  // side has room, `top` stays and is limited to `lowest` below, where the menu may cover the
  // line.
  const y = top > lowest && above >= WINDOW_MARGIN ? above : top;
  const x = Math.min(left, window.innerWidth - WINDOW_MARGIN - width);
  // The margin is applied last, so a menu taller than the window keeps its upper edge visible and
  // overflows at the bottom.
  menu.style.top = `${Math.max(WINDOW_MARGIN, Math.min(y, lowest))}px`;
  menu.style.left = `${Math.max(WINDOW_MARGIN, x)}px`;
}
