import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import styles from './panels.module.css';

/** A section of an overview page. Where there is room, its heading stands beside its content. */
export function Panel({
  icon: Icon,
  title,
  line,
  action,
  children,
}: {
  icon?: LucideIcon;
  title: string;
  line?: string;
  /** A button under the title. */
  action?: ReactNode;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <section aria-labelledby={id} className={styles.panel}>
      <header>
        <h2 id={id}>
          {Icon && <Icon />}
          {title}
        </h2>
        {line && <p className="meta">{line}</p>}
        {action}
      </header>
      <div>{children}</div>
    </section>
  );
}
