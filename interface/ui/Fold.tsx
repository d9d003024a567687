import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './Fold.module.css';

/** A collapsible section, closed at first. */
export const Fold = ({
  title,
  className,
  onToggle,
  children,
}: {
  title: ReactNode;
  className?: string;
  /** For callers that render costly content only while the section is open. */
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
