import { ChevronDown, type LucideIcon } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { type PlacePopup, Popup, tooltip } from '../../ui';
import styles from './FilterMenu.module.css';

const GAP = 6;
const WINDOW_MARGIN = 8;

/** Below the button, or above it if the list doesn't fit below and there is more room. */
const placeList: PlacePopup = (trigger, list) => {
  const at = trigger.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = list;
  const roomBelow = window.innerHeight - at.bottom - GAP;
  const top = roomBelow < height && at.top > roomBelow ? at.top - GAP - height : at.bottom + GAP;
  const within = (position: number, size: number, room: number) =>
    Math.max(WINDOW_MARGIN, Math.min(position, room - size - WINDOW_MARGIN));
  return {
    top: within(top, height, window.innerHeight),
    left: within(at.left, width, window.innerWidth),
  };
};

/** A button that shows the chosen filter, and opens a list to choose another. */
export function FilterMenu<Value extends string>({
  label,
  name,
  icon: Icon,
  options,
  value,
  isActive,
  onChange,
}: {
  /** The button's text: the chosen filter. */
  label: string;
  /** The list's accessible name. */
  name: string;
  icon: LucideIcon;
  options: readonly { value: Value; label: string }[];
  value: Value;
  /** Highlights the button, because its filter hides notes. */
  isActive: boolean;
  onChange(value: Value): void;
}) {
  const [trigger, setTrigger] = useState<HTMLButtonElement | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  const leave = () => {
    trigger?.focus();
    close();
  };

  function onListKey(event: KeyboardEvent<HTMLDivElement>) {
    const items = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
    const at = items.indexOf(document.activeElement as HTMLElement);
    const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    if (to === undefined) return;
    event.preventDefault();
    items.at(to % items.length)?.focus();
  }

  return (
    <>
      <button
        ref={setTrigger}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        data-active={isActive || undefined}
        onClick={() => setIsOpen(!isOpen)}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
          event.preventDefault();
          setIsOpen(true);
        }}
        className={styles.trigger}
      >
        <Icon />
        <span>{label}</span>
        <ChevronDown />
      </button>
      {trigger && isOpen && (
        <Popup
          anchor={trigger}
          onClose={close}
          label={name}
          role="listbox"
          place={placeList}
          onKeyDown={onListKey}
          className={styles.list}
        >
          {options.map((option) => (
            <button
              key={option.value}
              type="button"
              role="option"
              aria-selected={option.value === value}
              data-autofocus={option.value === value || undefined}
              tabIndex={-1}
              {...tooltip(option.label)}
              onClick={() => {
                onChange(option.value);
                leave();
              }}
              className={styles.option}
            >
              {option.label}
            </button>
          ))}
        </Popup>
      )}
    </>
  );
}
