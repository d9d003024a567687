import type { ReactNode } from 'react';
import icon from '../../ui/icon.svg';
import styles from './Brand.module.css';

/** A dialog title with the application's icon. */
export const Brand = ({ caption, line }: { caption?: ReactNode; line: ReactNode }) => (
  <span className={styles.brand}>
    <img src={icon} alt="" />
    <span>
      {caption && <small className="caps">{caption}</small>}
      {line}
    </span>
  </span>
);
