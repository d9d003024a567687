import type { LucideIcon } from 'lucide-react';
import { useTranslation } from '../i18n';
import { classes } from '../ui';
import page from '../ui/pages.module.css';
import styles from './PlaceholderPage.module.css';

/** Shown instead of a section that has nothing to show yet: explains what the section is for. */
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
  /** Default: a note that the data is stored on this device. */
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
