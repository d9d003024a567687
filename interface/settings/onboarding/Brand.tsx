import type { ReactNode } from 'react';
import icon from '../../ui/icon.svg';
import styles from './Brand.module.css';

/** The head of a dialog in which the application itself speaks. */
export const Brand = ({ caption, line }: { caption?: ReactNode; line: ReactNode }) => (
  <span className={styles.brand}>
    <img src={icon} alt="" />
    <span>
      {caption && <small className="caps">{caption}</small>}
      {line}
    </span>
  </span>
);
