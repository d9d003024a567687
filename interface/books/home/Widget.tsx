/*
 * Holds the two plain building blocks of the home page: a titled section with room for an action
 * in its head, and a single figure with its label. Neither keeps state.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { getDateLocale } from '../../i18n';
import { classes } from '../../ui';
import styles from './DashboardPage.module.css';

export function Widget({
  title,
  icon: Icon,
  action,
  className,
  children,
}: {
  title: string;
  icon: LucideIcon;
  action?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <section className={className}>
      <header className={styles.head}>
        <Icon />
        <h2>{title}</h2>
        {action}
      </header>
      {children}
    </section>
  );
}

export function CompactStat({
  icon: Icon,
  label,
  value,
  suffix,
  className,
}: {
  icon: LucideIcon;
  label: string;
  /**
   * Numbers are grouped for the current locale, so 1200 becomes "1,200" in English. A string
   * passes through unchanged, which lets a dash stand for no value.
   */
  value: string | number;
  suffix?: string;
  className?: string;
}) {
  return (
    <div className={classes(styles.stat, className)}>
      <dd>
        <Icon />
        {value.toLocaleString(getDateLocale())}
        {suffix && <small>{suffix}</small>}
      </dd>
      <dt>{label}</dt>
    </div>
  );
}
