import { type LucideIcon, X } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import styles from './Chip.module.css';
import { classes } from './classes';
import { tooltip } from './tooltip';

interface ChipProps {
  icon?: LucideIcon;
  /** Makes the chip a button, e.g. for a filter. */
  onClick?: () => void;
  /** For a toggle button: whether it is on. */
  pressed?: boolean;
  /** Adds a small "x" button with `removeLabel` as its accessible name. */
  onRemove?: () => void;
  removeLabel?: string;
  disabled?: boolean;
  /** For a button: a tooltip and accessible name that say more than its text. */
  label?: string;
  /** 32 px high instead of 24: for the choices of a form. */
  large?: boolean;
  className?: string;
  children: ReactNode;
}

export function Chip({
  icon: Icon,
  onClick,
  pressed,
  onRemove,
  removeLabel,
  disabled,
  label,
  large,
  className,
  children,
}: ChipProps) {
  const look = classes(styles.chip, large && styles.large, className);
  const content = (
    <>
      {Icon && <Icon />}
      {children}
    </>
  );
  if (onClick)
    return (
      <button
        type="button"
        aria-pressed={pressed}
        aria-label={label}
        {...tooltip(label)}
        disabled={disabled}
        onClick={onClick}
        className={look}
      >
        {content}
      </button>
    );
  return (
    <span className={look}>
      {content}
      {onRemove && (
        <button type="button" aria-label={removeLabel} disabled={disabled} onClick={onRemove}>
          <X />
        </button>
      )}
    </span>
  );
}

/** A coloured dot and a word. `color` is any CSS colour; default: grey. */
export const Status = ({ color, children }: { color?: string; children: ReactNode }) => (
  <span className={styles.status} style={{ '--tone': color } as CSSProperties}>
    {children}
  </span>
);

/** A person's picture, or the initials on `color`. */
export function Avatar({
  initials,
  src,
  color,
  size = 32,
  className,
}: {
  initials: string;
  src?: string | null;
  /** Any CSS colour. */
  color?: string;
  size?: number;
  className?: string;
}) {
  return (
    <span
      aria-hidden="true"
      className={classes(styles.avatar, className)}
      style={
        { width: size, height: size, fontSize: Math.round(size * 0.35), '--tone': color } as CSSProperties
      }
    >
      {src ? <img src={src} alt="" /> : initials}
    </span>
  );
}
