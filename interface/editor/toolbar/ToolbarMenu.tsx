/*
 * Draws a button that opens a panel in an `EditorPopup`, either as a trigger in the toolbar or as
 * a row inside another menu. The button that was clicked is kept as the anchor, and this one state
 * tells both whether the panel is open and what it is placed against. The content is a function
 * that gets `close`, so an item can close the panel once its work is done.
 */
import { ChevronDown, ChevronRight, type LucideIcon } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button, classes, tooltip } from '../../ui';
import { EditorPopup } from '../popup/EditorPopup';
import styles from './ToolbarMenu.module.css';

/** A menu of the toolbar, or the same one as a submenu of "More". */
export type MenuVariant = 'toolbar' | 'submenu';

interface ToolbarMenuProps {
  variant?: MenuVariant;
  /**
   * Names the panel too. In the toolbar it is only read out, in a submenu it is the visible text.
   */
  label: string;
  /** The tooltip, if it isn't the same as the label. */
  hint?: string;
  icon: LucideIcon;
  /** Shown beside the icon in the toolbar. */
  text?: string;
  width: number;
  /**
   * Also picks the CSS class of the panel, so the style sheet is keyed by these two values.
   */
  role?: 'menu' | 'dialog';
  isActive?: boolean;
  disabled?: boolean;
  /** Runs before the panel opens. */
  onOpen?: () => void;
  children: (close: () => void) => ReactNode;
}

export function ToolbarMenu({
  variant = 'toolbar',
  label,
  hint = label,
  icon,
  text,
  width,
  role = 'menu',
  isActive,
  disabled,
  onOpen,
  children,
}: ToolbarMenuProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const close = () => setAnchor(null);
  const isInBar = variant === 'toolbar';
  return (
    <>
      <Button
        tone="plain"
        size="small"
        icon={icon}
        endIcon={isInBar ? ChevronDown : ChevronRight}
        {...(isInBar && { 'aria-label': label, ...tooltip(hint) })}
        role={isInBar ? undefined : 'menuitem'}
        aria-haspopup={role}
        aria-expanded={anchor !== null}
        disabled={disabled}
        onClick={(event) => {
          // A second click only closes: `onOpen` doesn't run again.
          if (anchor) return close();
          onOpen?.();
          setAnchor(event.currentTarget);
        }}
        className={classes(isInBar ? styles.trigger : styles.row, isActive && styles.active)}
      >
        {isInBar ? text && <span>{text}</span> : <span>{label}</span>}
      </Button>
      {anchor && !disabled && (
        <EditorPopup
          anchor={anchor}
          onClose={close}
          label={label}
          role={role}
          width={width}
          side={isInBar ? 'below' : 'beside'}
          className={styles[role]}
        >
          {children(close)}
        </EditorPopup>
      )}
    </>
  );
}
