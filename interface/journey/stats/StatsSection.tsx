/*
 * Lays out the statistics page in groups and sections. A group puts a common heading next to its
 * sections, and a section is either always open or can be collapsed, with the same head in both
 * cases. A collapsible section reads its saved state when it first appears and saves each change
 * under its id. Its body is removed while closed, so children lose their own state then.
 */
import { ChevronDown, type LucideIcon } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from '../../i18n';
import styles from './Stats.module.css';
import { readStatsSectionOpen, writeStatsSectionOpen } from './sectionOpen';
import type { StatRow } from './statRows';

/** Sections under a common heading, which is beside them if the page is wide enough. */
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

/**
 * Returns a fragment without a wrapper, so that it fits both inside the button of a collapsible
 * section and directly in a heading.
 */
const SectionHead = ({ icon: Icon, title, line }: Head) => (
  <>
    <Icon />
    <span>
      {title}
      {line && <small>{line}</small>}
    </span>
  </>
);

/** A section that can be collapsed. Whether it is open is remembered. */
export function CollapsibleStatsSection({
  sectionId,
  rows = [],
  opensAtFirst = true,
  children,
  ...head
}: Head & {
  /**
   * The name under which the open state is saved. Two sections with the same id would share it.
   */
  sectionId: string;
  /**
   * Pairs of a text key below "pages.writingStats.stats" and a finished value. The key also
   * identifies the row, so it may occur only once in a section.
   */
  rows?: readonly StatRow[];
  /** Whether the section is open until the author opens or closes it. */
  opensAtFirst?: boolean;
  children?: ReactNode;
}) {
  const t = useTranslation();
  const id = useId();
  // Passed as a function so that the saved state is read once, when the section appears, and not
  // at each render.
  const [isOpen, setIsOpen] = useState(() => readStatsSectionOpen(sectionId, opensAtFirst));
  const toggle = () => {
    setIsOpen(!isOpen);
    // Saves the same new value that the state gets; isOpen still holds the old one here, as
    // setIsOpen takes effect with the next render.
    writeStatsSectionOpen(sectionId, !isOpen);
  };
  // The button names the body by id only while it is open, because a closed body is not in the
  // page and the reference would lead nowhere.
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

/**
 * Has no button, id or saved state, so it suits content that should not be hidden. The remaining
 * properties go to the head unchanged.
 */
export const OpenStatsSection = ({ children, ...head }: Head & { children: ReactNode }) => (
  <section className={styles.section}>
    <h3>
      <SectionHead {...head} />
    </h3>
    <div className={styles.body}>{children}</div>
  </section>
);
