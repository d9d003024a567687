import { ChevronDown, type LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import styles from './Button.module.css';
import { classes } from './classes';
import { tooltip } from './tooltip';
import { Spinner } from './Waiting';

interface ButtonProps extends ComponentProps<'button'> {
  /** "accent": the main button of a view. "plain": inside bars and cards. "danger": for what can't be undone. */
  tone?: 'ghost' | 'accent' | 'plain' | 'danger';
  /** 28, 32 or 40 px high; "large" is for the buttons of a dialog. */
  size?: 'small' | 'medium' | 'large';
  icon?: LucideIcon;
  endIcon?: LucideIcon;
  /** Shows a spinner and ignores clicks. */
  busy?: boolean;
}

/** A busy button isn't `disabled`: it would lose the focus, and Tab would start again at the top of the page. */
const whileBusy = (busy: boolean | undefined): ComponentProps<'button'> | false | undefined =>
  busy && { 'aria-busy': true, 'aria-disabled': true, onClick: (event) => event.preventDefault() };

export function Button({
  tone = 'ghost',
  size = 'medium',
  icon: Icon,
  endIcon: EndIcon,
  busy,
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled}
      {...whileBusy(busy)}
      className={classes(styles.button, styles[tone], styles[size], className)}
    >
      {busy ? <Spinner /> : Icon && <Icon />}
      {children}
      {EndIcon && <EndIcon />}
    </button>
  );
}

/** A link to a web page that looks like a button. It opens in the author's browser. */
export function ButtonLink({
  tone = 'ghost',
  size = 'medium',
  endIcon: EndIcon,
  className,
  children,
  ...rest
}: Pick<ButtonProps, 'tone' | 'size' | 'endIcon'> & ComponentProps<'a'>) {
  return (
    <a
      target="_blank"
      rel="nofollow noopener"
      {...rest}
      className={classes(styles.button, styles[tone], styles[size], className)}
    >
      {children}
      {EndIcon && <EndIcon />}
    </a>
  );
}

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children' | 'aria-label'> {
  /** The tooltip, and the accessible name. */
  label: string;
  icon: LucideIcon;
  /** Shows a spinner and ignores clicks. */
  busy?: boolean;
  /** 24, 28 or 32 px: inside rows, in toolbars and cards, in the top bar. */
  size?: 'small' | 'medium' | 'large';
  /** For a toggle button: whether it is on. */
  pressed?: boolean;
  /** Adds the small arrow of a button that opens a menu. */
  drop?: boolean;
  /** Shown after the label in the tooltip: "Ctrl+B". */
  shortcut?: string;
  tone?: 'plain' | 'danger';
  /** A mark on the button, such as a dot for unread entries. */
  badge?: ReactNode;
}

export function IconButton({
  label,
  icon: Icon,
  busy,
  disabled,
  size = 'medium',
  pressed,
  drop,
  shortcut,
  tone = 'plain',
  badge,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={pressed}
      {...rest}
      disabled={disabled}
      {...whileBusy(busy)}
      {...tooltip(label, shortcut)}
      aria-label={label}
      className={classes(
        styles.iconButton,
        styles[`icon-${size}`],
        drop && styles.drop,
        tone === 'danger' && styles.iconDanger,
        className,
      )}
    >
      {busy ? <Spinner /> : <Icon />}
      {drop && <ChevronDown />}
      {badge}
    </button>
  );
}
