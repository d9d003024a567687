import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './Fold.module.css';

/** What is only wanted now and then: closed whenever it is shown anew. */
export const Fold = ({
  title,
  className,
  children,
}: {
  title: string;
  className?: string;
  children: ReactNode;
}) => (
  <details className={classes(styles.fold, className)}>
    <summary>
      <ChevronDown />
      {title}
    </summary>
    {children}
  </details>
);
