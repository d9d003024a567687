import { ChevronDown, type LucideIcon } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from '../../i18n';
import styles from './Stats.module.css';
import { readStatsSectionOpen, writeStatsSectionOpen } from './sectionOpen';
import type { StatRow } from './statRows';

/** Sections under one heading, which stands beside them where there is room. */
export function StatsGroup({ title, line, children }: { title: string; line?: string; children: ReactNode }) {
  return (
    <section className={styles.group}>
      <header>
        <h2 className="caps">{title}</h2>
        {line && <p className="meta">{line}</p>}
      </header>
      <div>{children}</div>
    </section>
  );
}

interface Head {
  icon: LucideIcon;
  title: string;
  line?: string;
}

const SectionHead = ({ icon: Icon, title, line }: Head) => (
  <>
    <Icon />
    <span>
      {title}
      {line && <small>{line}</small>}
    </span>
  </>
);

/** Opens and closes, and is found the same way the next time. */
export function CollapsibleStatsSection({
  sectionId,
  rows = [],
  opensAtFirst = true,
  children,
  ...head
}: Head & {
  sectionId: string;
  rows?: readonly StatRow[];
  /** As long as the author hasn't chosen. */
  opensAtFirst?: boolean;
  children?: ReactNode;
}) {
  const t = useTranslation();
  const id = useId();
  const [isOpen, setIsOpen] = useState(() => readStatsSectionOpen(sectionId, opensAtFirst));
  const toggle = () => {
    setIsOpen(!isOpen);
    writeStatsSectionOpen(sectionId, !isOpen);
  };
  return (
    <section className={styles.section}>
      <h3>
        <button type="button" aria-expanded={isOpen} aria-controls={isOpen ? id : undefined} onClick={toggle}>
          <SectionHead {...head} />
          <ChevronDown />
        </button>
      </h3>
      {isOpen && (
        <div id={id} className={styles.body}>
          {rows.length > 0 && (
            <dl>
              {rows.map(([key, value]) => (
                <div key={key}>
                  <dt>{t(`pages.writingStats.stats.${key}`)}</dt>
                  <dd>{value}</dd>
                </div>
              ))}
            </dl>
          )}
          {children}
        </div>
      )}
    </section>
  );
}

/** A section that is always open. */
export const OpenStatsSection = ({ children, ...head }: Head & { children: ReactNode }) => (
  <section className={styles.section}>
    <h3>
      <SectionHead {...head} />
    </h3>
    <div className={styles.body}>{children}</div>
  </section>
);
