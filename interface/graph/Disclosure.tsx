import { ChevronDown, type LucideIcon } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { classes, tooltip, useEscape } from '../ui';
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
  const details = useRef<HTMLDetailsElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Wherever the focus is: a button in the panel that is switched off by its own press loses it.
  useEscape(() => {
    if (!details.current) return;
    details.current.open = false;
    details.current.querySelector('summary')?.focus();
  }, isOpen);
  return (
    <details
      ref={details}
      name="graph-panel"
      onToggle={(event) => setIsOpen(event.currentTarget.open)}
      className={styles.disclosure}
    >
      {/* In a narrow page only the icon is left. */}
      <summary {...tooltip(Icon && label)}>
        {Icon && <Icon />}
        <span>{label}</span>
        <ChevronDown />
      </summary>
      <div className={classes(styles.panel, alignEnd && styles.panelAtEnd)}>{children}</div>
    </details>
  );
}
