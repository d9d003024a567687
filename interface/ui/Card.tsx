import type { ComponentProps } from 'react';
import styles from './Card.module.css';
import { classes } from './classes';

/** A ground and a hairline, nothing more. No card inside a card. */
export function Card({ className, ...rest }: ComponentProps<'section'>) {
  return <section {...rest} className={classes(styles.card, className)} />;
}

/** A card that is one button. */
export function CardButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} className={classes(styles.card, styles.button, className)} />;
}

/** A thin bar; a reached goal takes gold. */
export function ProgressBar({
  value,
  max = 100,
  label,
  isGoal,
  className,
}: {
  value: number;
  max?: number;
  /** Names the bar for assistive technology. */
  label: string;
  /** The bar stands for a goal of the author's. */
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
