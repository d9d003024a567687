import { Check, ChevronRight, type LucideIcon } from 'lucide-react';
import {
  cloneElement,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react';
import { classes } from './classes';
import rows from './List.module.css';
import styles from './Menu.module.css';
import { type Anchor, type PlacePopup, Popup } from './Popup';

const LEAVE_DELAY_MS = 160;

/** Closes the whole menu, also for items in submenus. */
const CloseMenu = createContext<() => void>(() => {});

/** Arrow keys, Home and End move the focus; a letter moves it to the next item that begins with it. */
function walkItems(event: KeyboardEvent<HTMLElement>): void {
  const menu = event.currentTarget;
  if (!menu.contains(event.target as Node)) return; // an event that React bubbles from a submenu, which handles it
  const items = [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')];
  const at = items.indexOf(document.activeElement as HTMLElement);
  const to = { ArrowDown: at + 1, ArrowUp: Math.max(at, 0) - 1, Home: 0, End: -1 }[event.key];
  if (to !== undefined) {
    event.preventDefault();
    items.at(to % items.length)?.focus();
  } else if (event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey) {
    const letter = event.key.toLowerCase();
    const next = [...items.slice(at + 1), ...items.slice(0, at + 1)];
    next.find((item) => item.textContent?.trim().toLowerCase().startsWith(letter))?.focus();
  }
}

interface MenuFrame {
  /** The accessible name. */
  label: string;
  /** In pixels; default: 220. */
  width?: number;
  align?: 'start' | 'end';
  place?: PlacePopup;
  className?: string;
  /** The entries: `MenuItem`, `Submenu`, `MenuLabel`, `MenuSeparator`. */
  children: ReactNode;
}

interface PopupMenuProps extends MenuFrame {
  anchor: Anchor;
  onClose: () => void;
}

/** A menu at an element or a point, open while it is rendered: for context menus. */
export function PopupMenu({ onClose, width = 220, className, children, ...popup }: PopupMenuProps) {
  return (
    <Popup
      {...popup}
      {...{ onClose, width }}
      role="menu"
      className={classes(styles.menu, className)}
      onKeyDown={walkItems}
    >
      <CloseMenu value={onClose}>{children}</CloseMenu>
    </Popup>
  );
}

type Trigger = ReactElement<{
  onClick?: (event: MouseEvent<HTMLElement>) => void;
  'aria-haspopup'?: 'menu';
  'aria-expanded'?: boolean;
}>;

/** A button with its menu: `<Menu label="Add" trigger={<Button>Add</Button>}>`. */
export function Menu({ trigger, ...menu }: MenuFrame & { trigger: Trigger }) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  return (
    <>
      {cloneElement(trigger, {
        'aria-haspopup': 'menu',
        'aria-expanded': anchor !== null,
        onClick: (event) => {
          trigger.props.onClick?.(event);
          setAnchor(anchor ? null : event.currentTarget);
        },
      })}
      {anchor && <PopupMenu {...menu} anchor={anchor} onClose={() => setAnchor(null)} />}
    </>
  );
}

interface MenuItemProps {
  icon?: LucideIcon;
  onSelect: () => void;
  danger?: boolean;
  disabled?: boolean;
  /** Grey text at the right: a shortcut or a count. */
  end?: ReactNode;
  /** A grey second line. */
  detail?: ReactNode;
  /** For one of several options: whether it is the selected one. */
  checked?: boolean;
  /** For a toggle: whether it is on. */
  pressed?: boolean;
  /** Leaves the menu open, for an operation that can fail: the caller closes the menu after a success. */
  keepsOpen?: boolean;
  children: ReactNode;
}

export function MenuItem({
  icon: Icon,
  onSelect,
  danger,
  disabled,
  end,
  detail,
  checked,
  pressed,
  keepsOpen,
  children,
}: MenuItemProps) {
  const close = useContext(CloseMenu);
  const isOn = checked ?? pressed;
  const role = pressed === undefined ? 'menuitemradio' : 'menuitemcheckbox';
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: aria-checked comes only together with the role that has it
    <button
      type="button"
      role={isOn === undefined ? 'menuitem' : role}
      aria-checked={isOn}
      disabled={disabled}
      tabIndex={-1}
      onClick={() => {
        if (!keepsOpen) close();
        onSelect();
      }}
      className={classes(rows.row, styles.item, danger && styles.danger)}
    >
      {Icon && <Icon />}
      <span className={rows.text}>
        {children}
        {detail && <small>{detail}</small>}
      </span>
      {end && <span className={styles.end}>{end}</span>}
      {isOn && <Check className={styles.mark} />}
    </button>
  );
}

export function Submenu({
  icon: Icon,
  label,
  width = 208,
  place,
  disabled,
  children,
}: {
  icon?: LucideIcon;
  label: string;
  width?: number;
  place?: PlacePopup;
  disabled?: boolean;
  children: ReactNode;
}) {
  const [row, setRow] = useState<HTMLButtonElement | null>(null);
  const [opened, setOpened] = useState<'by pointer' | 'by press' | null>(null);
  const leaving = useRef(0);
  useEffect(() => () => clearTimeout(leaving.current), []);
  return (
    // Closing is delayed, so that the pointer can cross the gap to the submenu, which React treats as a child.
    <div
      onPointerEnter={(event) => {
        clearTimeout(leaving.current);
        if (event.pointerType === 'mouse' && !disabled) setOpened((now) => now ?? 'by pointer');
      }}
      onPointerLeave={() => {
        leaving.current = window.setTimeout(() => setOpened(null), LEAVE_DELAY_MS);
      }}
    >
      <button
        ref={setRow}
        type="button"
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={opened !== null}
        disabled={disabled}
        tabIndex={-1}
        onClick={() => setOpened((now) => (now === 'by press' ? null : 'by press'))}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowRight') return;
          event.preventDefault();
          setOpened('by press');
        }}
        className={classes(rows.row, styles.item)}
      >
        {Icon && <Icon />}
        <span className={rows.text}>{label}</span>
        <ChevronRight className={styles.mark} />
      </button>
      {row && opened && (
        <Popup
          key={opened}
          anchor={row}
          onClose={() => setOpened(null)}
          keepFocus={opened === 'by pointer'}
          label={label}
          role="menu"
          width={width}
          side="beside"
          place={place}
          className={styles.menu}
          onKeyDown={(event) => {
            if (event.key !== 'ArrowLeft') return walkItems(event);
            event.preventDefault();
            event.stopPropagation();
            setOpened(null);
          }}
        >
          {children}
        </Popup>
      )}
    </div>
  );
}

export const MenuLabel = ({ children }: { children: ReactNode }) => (
  <p className={classes('caps', styles.label)}>{children}</p>
);

export const MenuSeparator = () => <hr className={styles.separator} />;
