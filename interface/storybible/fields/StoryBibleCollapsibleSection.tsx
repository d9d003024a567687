import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import styles from './fields.module.css';

interface StoryBibleCollapsibleSectionProps {
  title: string;
  /** An empty section starts collapsed. Later changes of `empty` have no effect. */
  empty?: boolean;
  defaultOpen?: boolean;
  children: ReactNode;
}

export function StoryBibleCollapsibleSection({
  title,
  empty = false,
  defaultOpen = true,
  children,
}: StoryBibleCollapsibleSectionProps) {
  const id = useId();
  const [isOpen, setOpen] = useState(defaultOpen && !empty);
  const Chevron = isOpen ? ChevronUp : ChevronDown;
  return (
    <section className={styles.section}>
      <h3>
        <button type="button" aria-expanded={isOpen} aria-controls={id} onClick={() => setOpen(!isOpen)}>
          {title}
          <Chevron />
        </button>
      </h3>
      {isOpen && (
        <div id={id} className={styles.content}>
          {children}
        </div>
      )}
    </section>
  );
}
