import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './Page.module.css';

/** The header of a page: eyebrow, title, a grey line, and buttons. */
export function PageHead({
  eyebrow,
  icon: Icon,
  title,
  line,
  className,
  children,
}: {
  eyebrow?: ReactNode;
  icon?: LucideIcon;
  title: ReactNode;
  line?: ReactNode;
  className?: string;
  /** Buttons at the right, the accent one last. */
  children?: ReactNode;
}) {
  return (
    <header className={classes(styles.head, className)}>
      <div>
        {eyebrow && (
          <p className={classes('caps', styles.eyebrow)}>
            {Icon && <Icon />}
            {eyebrow}
          </p>
        )}
        <h1>{title}</h1>
        {line && <p className={styles.line}>{line}</p>}
      </div>
      {children}
    </header>
  );
}

/** Shown instead of an empty list: a sentence, and a button for the first step. */
export function EmptyState({
  icon: Icon,
  title,
  action,
  className,
  children,
}: {
  icon?: LucideIcon;
  title?: string;
  action?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div className={classes(styles.empty, className)}>
      {Icon && <Icon />}
      <p>
        {title && <b>{title}</b>}
        {children}
      </p>
      {action}
    </div>
  );
}

const WIDTHS = ['60%', '100%', '80%'];

/** Grey bars as a placeholder while something loads. They appear after 150 ms: most loads are over by then. */
export function Skeleton({
  lines = 3,
  label,
  className,
}: {
  lines?: number;
  label?: string;
  className?: string;
}) {
  return (
    <div role="status" aria-label={label} className={classes(styles.skeleton, className)}>
      {Array.from({ length: lines }, (_, line) => (
        <i key={line} style={{ width: WIDTHS[line % WIDTHS.length] }} />
      ))}
    </div>
  );
}
