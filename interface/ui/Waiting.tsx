import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './Waiting.module.css';

export const Spinner = () => <LoaderCircle className={styles.spinner} />;

/** Says what is under way, once that takes longer than a blink. */
export const Waiting = ({ className, children }: { className?: string; children: ReactNode }) => (
  <p role="status" className={classes(styles.waiting, className)}>
    <Spinner />
    {children}
  </p>
);
