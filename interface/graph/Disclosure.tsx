import { ChevronDown, type LucideIcon } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { classes, tooltip, useEscape } from '../ui';
import styles from './GraphViewPage.module.css';

/** A popover that stays open while the author works in the graph. Opening another one closes it. */
export function Disclosure({
  label,
  icon: Icon,
  alignEnd,
  children,
}: {
  label: string;
  icon?: LucideIcon;
  /** Aligns the popover with the right edge of its button instead of the left one. */
  alignEnd?: boolean;
  children: ReactNode;
}) {
  const details = useRef<HTMLDetailsElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Escape works wherever the focus is: a button in the popover loses it when its own click disables it.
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
      {/* The tooltip is for narrow pages, where CSS hides the label. */}
      <summary {...tooltip(Icon && label)}>
        {Icon && <Icon />}
        <span>{label}</span>
        <ChevronDown />
      </summary>
      <div className={classes(styles.panel, alignEnd && styles.panelAtEnd)}>{children}</div>
    </details>
  );
}
