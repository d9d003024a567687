import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './Fold.module.css';

/** What is only wanted now and then: closed whenever it is shown anew. */
export const Fold = ({
  title,
  className,
  onToggle,
  children,
}: {
  title: ReactNode;
  className?: string;
  /** For what is costly to show. */
  onToggle?(isOpen: boolean): void;
  children: ReactNode;
}) => (
  <details
    className={classes(styles.fold, className)}
    onToggle={({ currentTarget }) => onToggle?.(currentTarget.open)}
  >
    <summary>
      <ChevronDown />
      {title}
    </summary>
    {children}
  </details>
);
