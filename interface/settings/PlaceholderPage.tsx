import type { LucideIcon } from 'lucide-react';
import { useTranslation } from '../i18n';
import { classes } from '../ui';
import page from '../ui/pages.module.css';
import styles from './PlaceholderPage.module.css';

/** Stands in for a section that has nothing to show yet, and says what it is for. */
export function PlaceholderPage({
  icon: Icon,
  eyebrow,
  title,
  subtitle,
  description,
  footer,
}: {
  icon: LucideIcon;
  eyebrow?: string;
  title: string;
  subtitle: string;
  description: string;
  /** That the data stays on this device, unless given. */
  footer?: string;
}) {
  const t = useTranslation();
  return (
    <div className={classes(page.content, styles.placeholder)}>
      <Icon />
      {eyebrow && (
        <p className="caps">
          <Icon />
          {eyebrow}
        </p>
      )}
      <h1>{title}</h1>
      <p>{subtitle}</p>
      <p>{description}</p>
      <footer>{footer ?? t('common.dataStoredLocally')}</footer>
    </div>
  );
}
