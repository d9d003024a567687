import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../../ui';
import styles from './JourneySection.module.css';

/** A section of the author's journey: a heading with content below, without a frame. */
export function JourneySection({
  icon: Icon,
  title,
  line,
  detail,
  className,
  children,
}: {
  icon?: LucideIcon;
  title: ReactNode;
  line?: ReactNode;
  /** At the right of the title. */
  detail?: ReactNode;
  className?: string;
  children?: ReactNode;
}) {
  return (
    <section className={classes(styles.panel, className)}>
      <header className={styles.head}>
        {Icon && <Icon />}
        <h3>{title}</h3>
        {detail && <span className={styles.detail}>{detail}</span>}
        {line && <p className="meta">{line}</p>}
      </header>
      {children}
    </section>
  );
}
