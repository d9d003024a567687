import { ChevronDown, type LucideIcon } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { classes } from '../ui';
import styles from './GraphViewPage.module.css';

/** A panel that stays open over the graph, so that one sees what it changes; opening another one closes it. */
export function Disclosure({
  label,
  icon: Icon,
  alignEnd,
  children,
}: {
  label: string;
  icon?: LucideIcon;
  /** The panel ends where its header ends. */
  alignEnd?: boolean;
  children: ReactNode;
}) {
  function closeOnEscape(event: KeyboardEvent<HTMLDetailsElement>) {
    const details = event.currentTarget;
    if (event.key !== 'Escape' || !details.open) return;
    event.preventDefault();
    details.open = false;
    details.querySelector('summary')?.focus();
  }
  return (
    <details name="graph-panel" onKeyDown={closeOnEscape} className={styles.disclosure}>
      <summary>
        {Icon && <Icon />}
        {label}
        <ChevronDown />
      </summary>
      <div className={classes(styles.panel, alignEnd && styles.panelAtEnd)}>{children}</div>
    </details>
  );
}
