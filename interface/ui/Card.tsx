import type { ComponentProps } from 'react';
import styles from './Card.module.css';
import { classes } from './classes';

/** A box with a background and a thin border. Don't put a card inside a card. */
export function Card({ className, ...rest }: ComponentProps<'section'>) {
  return <section {...rest} className={classes(styles.card, className)} />;
}

/** A card that is a button as a whole. */
export function CardButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} className={classes(styles.card, styles.button, className)} />;
}

/** A thin progress bar. */
export function ProgressBar({
  value,
  max = 100,
  label,
  isGoal,
  className,
}: {
  value: number;
  max?: number;
  /** The accessible name. */
  label: string;
  /** For the progress towards an author's goal: the full bar turns gold. */
  isGoal?: boolean;
  className?: string;
}) {
  const share = max > 0 ? Math.min(1, Math.max(0, value / max)) : 0;
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={max}
      aria-valuenow={Math.min(max, Math.max(0, value))}
      className={classes(styles.progress, isGoal && share === 1 && styles.reached, className)}
    >
      <i style={{ width: `${share * 100}%` }} />
    </div>
  );
}
