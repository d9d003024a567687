import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './Waiting.module.css';

export const Spinner = () => <LoaderCircle className={styles.spinner} />;

/** A spinner with a text. It appears after 150 ms: most operations are over by then. */
export const Waiting = ({ className, children }: { className?: string; children: ReactNode }) => (
  <p role="status" className={classes(styles.waiting, className)}>
    <Spinner />
    {children}
  </p>
);
