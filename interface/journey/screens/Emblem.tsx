import { classes } from '../../ui';
import styles from './Emblem.module.css';

/** An emoji drawn with a font of our own: in the colour of the text, and the same on every system. */
export const Emblem = ({ children, className }: { children: string; className?: string }) => (
  <span aria-hidden="true" className={classes(styles.emblem, className)}>
    {children}
  </span>
);
