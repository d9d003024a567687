import { Children, type ComponentProps, type ComponentType, type ReactNode } from 'react';
import { classes } from './classes';
import styles from './List.module.css';

/** Each child becomes one entry; put a row and the list nested below it into one fragment. */
export function List({
  label,
  nested,
  className,
  children,
}: {
  label?: string;
  /** Indented, with a thin line at the left. */
  nested?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <ul aria-label={label} className={classes(styles.list, nested && styles.nested, className)}>
      {Children.map(children, (child) => child && <li>{child}</li>)}
    </ul>
  );
}

interface RowProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  icon?: ComponentType;
  /** Shown before the row's button: a toggle or a number. */
  start?: ReactNode;
  /** A grey second line. */
  detail?: ReactNode;
  /** Grey text at the right: a count or a date. */
  end?: ReactNode;
  /** Buttons at the right, with click handlers of their own. */
  actions?: ReactNode;
  /** Highlights the row of the current page or record. */
  current?: boolean;
  disabled?: boolean;
  onClick?: () => void;
  /** Further properties for the `<button>` that fills the row. */
  button?: ComponentProps<'button'> & { [name: `data-${string}`]: string | undefined };
}

export function Row({
  icon: Icon,
  start,
  detail,
  end,
  actions,
  current,
  disabled,
  onClick,
  button,
  className,
  children,
  ...rest
}: RowProps) {
  return (
    <div
      {...rest}
      data-current={current || undefined}
      className={classes(styles.row, styles.holder, Boolean(detail) && styles.tall, className)}
    >
      {start && <span className={styles.start}>{start}</span>}
      <button
        type="button"
        aria-current={current || undefined}
        disabled={disabled}
        {...button}
        onClick={onClick}
        className={styles.main}
      >
        {Icon && <Icon />}
        <span className={styles.text}>
          {children}
          {detail && <small>{detail}</small>}
        </span>
        {end && <span className={styles.end}>{end}</span>}
      </button>
      {actions && <span className={styles.actions}>{actions}</span>}
    </div>
  );
}
