import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import styles from './StatusCallout.module.css';

type StatusTone = 'success' | 'warning' | 'error' | 'info';

export const STATUS_ICONS: Record<StatusTone, LucideIcon> = {
  success: CircleCheck,
  warning: TriangleAlert,
  error: CircleAlert,
  info: Info,
};

const isStatusTone = (value: string): value is StatusTone => Object.hasOwn(STATUS_ICONS, value);

/** The CSS classes for the colours of a tone; an unknown tone looks like "info". */
const getStatusCalloutClasses = (variant: string, isLight: boolean): string =>
  classes(
    styles.tone,
    styles[isStatusTone(variant) ? variant : 'info'],
    isLight ? styles.light : styles.dark,
  );

/** The CSS classes for the colours of an entry in a list of writing issues. */
export const getIssueSeverityClasses = (severity: string, isLight: boolean): string =>
  severity === 'suggestion'
    ? classes(styles.tone, styles.suggestion, isLight ? styles.light : styles.dark)
    : getStatusCalloutClasses(severity, isLight);

/** A notice within a view. For a failed load, it contains the "Try again" button. */
export function StatusCallout({
  variant = 'success',
  compact,
  className,
  children,
}: {
  variant?: StatusTone;
  /** Less padding above and below. */
  compact?: boolean;
  className?: string;
  children: ReactNode;
}) {
  const Icon = STATUS_ICONS[variant];
  return (
    <div
      role={variant === 'error' ? 'alert' : 'status'}
      className={classes(styles.tone, styles[variant], styles.callout, compact && styles.compact, className)}
    >
      <Icon />
      <div>{children}</div>
    </div>
  );
}
