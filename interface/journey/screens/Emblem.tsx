import { classes } from '../../ui';
import styles from './Emblem.module.css';

/** A region's sign or a medal, in the colour of the text around it and alike on every system. */
export const Emblem = ({ children, className }: { children: string; className?: string }) => (
  <span aria-hidden="true" className={classes(styles.emblem, className)}>
    {children}
  </span>
);
