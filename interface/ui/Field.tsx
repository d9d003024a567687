import { ChevronDown, type LucideIcon, Search, X } from 'lucide-react';
import { type ComponentProps, type MouseEvent, type ReactNode, useId } from 'react';
import { useTranslation } from '../i18n';
import { IconButton } from './Button';
import { classes } from './classes';
import styles from './Field.module.css';

interface FieldFrame {
  /** Shown above the field. With `hideLabel`, it is only the accessible name. */
  label: string;
  hideLabel?: boolean;
  /** A grey line under the field. */
  hint?: ReactNode;
  /** A red line under the field, which is then marked as invalid. */
  error?: ReactNode;
  /** The control's id; default: a generated one. */
  id?: string;
  className?: string;
}

/** The attributes that connect a control with its label and its messages. */
interface ControlNames {
  id: string;
  'aria-label'?: string;
  'aria-invalid'?: true;
  'aria-describedby'?: string;
}

/** A control with its label and messages. `children` renders the control, with the attributes that it is given. */
export function Field({
  label,
  hideLabel,
  hint,
  error,
  id: givenId,
  className,
  children,
}: FieldFrame & { children: (names: ControlNames) => ReactNode }) {
  const ownId = useId();
  const id = givenId ?? ownId;
  const message = error || hint;
  return (
    <div className={classes(styles.field, className)}>
      {!hideLabel && <label htmlFor={id}>{label}</label>}
      {children({
        id,
        'aria-label': hideLabel ? label : undefined,
        'aria-invalid': error ? true : undefined,
        'aria-describedby': message ? `${id}-message` : undefined,
      })}
      {message && (
        <span
          id={`${id}-message`}
          className={error ? styles.error : styles.hint}
          role={error ? 'alert' : undefined}
        >
          {message}
        </span>
      )}
    </div>
  );
}

type Control<Tag extends 'input' | 'textarea' | 'select'> = FieldFrame &
  Omit<ComponentProps<Tag>, 'value' | 'onChange' | 'id' | 'className'>;

interface TextFieldProps extends Control<'input'> {
  value: string;
  onChange: (value: string) => void;
  /** Shown inside the field, before the text. */
  icon?: LucideIcon;
  /** Shown inside the field, after the text. */
  end?: ReactNode;
}

export function TextField({
  label,
  hideLabel,
  hint,
  error,
  id,
  className,
  value,
  onChange,
  icon: Icon,
  end,
  ...rest
}: TextFieldProps) {
  return (
    <Field {...{ label, hideLabel, hint, error, id, className }}>
      {(names) => (
        <span className={styles.wrap}>
          {Icon && <Icon className={styles.icon} />}
          <input
            {...rest}
            {...names}
            value={value}
            onChange={(event) => onChange(event.target.value)}
            className={classes(styles.input, Icon && styles.withIcon, Boolean(end) && styles.withEnd)}
          />
          {end && <span className={styles.end}>{end}</span>}
        </span>
      )}
    </Field>
  );
}

/** A search field with its label as placeholder, and a button that clears it. */
export function SearchField({
  label,
  placeholder = label,
  ...rest
}: Omit<TextFieldProps, 'hideLabel' | 'icon' | 'type' | 'end'>) {
  const t = useTranslation();
  const clear = ({ currentTarget }: MouseEvent) => {
    const field = currentTarget.parentElement?.previousElementSibling;
    rest.onChange('');
    if (field instanceof HTMLElement) field.focus();
  };
  return (
    <TextField
      hideLabel
      type="search"
      icon={Search}
      {...{ label, placeholder }}
      {...rest}
      end={rest.value && <IconButton size="small" icon={X} label={t('common.clearSearch')} onClick={clear} />}
    />
  );
}

interface TextAreaProps extends Control<'textarea'> {
  value: string;
  onChange: (value: string) => void;
}

export function TextArea({
  label,
  hideLabel,
  hint,
  error,
  id,
  className,
  value,
  onChange,
  rows = 3,
  ...rest
}: TextAreaProps) {
  return (
    <Field {...{ label, hideLabel, hint, error, id, className }}>
      {(names) => (
        <textarea
          {...rest}
          {...names}
          rows={rows}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          className={classes(styles.input, styles.area)}
        />
      )}
    </Field>
  );
}

export interface SelectOption<Value extends string = string> {
  value: Value;
  label: string;
  /** The heading that the option is listed under; options without one come first. */
  group?: string;
  disabled?: boolean;
  /** Not in the list, but shown if it is the field's value. */
  hidden?: boolean;
}

export interface SelectProps<Value extends string> extends Omit<Control<'select'>, 'children'> {
  value: Value;
  onChange: (value: Value) => void;
  options: readonly SelectOption<Value>[];
}

export function Select<Value extends string>({
  label,
  hideLabel,
  hint,
  error,
  id,
  className,
  value,
  onChange,
  options,
  ...rest
}: SelectProps<Value>) {
  const inGroup = (group?: string) =>
    options
      .filter((option) => option.group === group)
      .map((option) => (
        <option key={option.value} value={option.value} disabled={option.disabled} hidden={option.hidden}>
          {option.label}
        </option>
      ));
  const groups = new Set(options.flatMap(({ group }) => group ?? []));
  return (
    <Field {...{ label, hideLabel, hint, error, id, className }}>
      {(names) => (
        <span className={styles.wrap}>
          <select
            {...rest}
            {...names}
            value={value}
            onChange={(event) => onChange(event.target.value as Value)}
            className={classes(styles.input, styles.select)}
          >
            {/* Replaces the browser's text of the selected option, which would run under the arrow. */}
            <button type="button" tabIndex={-1}>
              {options.find((option) => option.value === value)?.label}
            </button>
            {inGroup()}
            {[...groups].map((group) => (
              <optgroup key={group} label={group}>
                {inGroup(group)}
              </optgroup>
            ))}
          </select>
          <ChevronDown className={styles.arrow} />
        </span>
      )}
    </Field>
  );
}

interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'checked'> {
  label: ReactNode;
  /** A grey line under the label. */
  hint?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

export function Checkbox({ label, hint, checked, onChange, className, ...rest }: CheckboxProps) {
  return (
    <label className={classes(styles.check, className)}>
      <input
        {...rest}
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>
        {label}
        {hint && <small>{hint}</small>}
      </span>
    </label>
  );
}

/** For a setting that applies at once. In a form with a "Save" button, use `Checkbox`. */
export function Switch({ label, hint, checked, onChange, className, ...rest }: CheckboxProps) {
  return (
    <label className={classes(styles.check, styles.switch, className)}>
      <span>
        {label}
        {hint && <small>{hint}</small>}
      </span>
      <input
        {...rest}
        type="checkbox"
        role="switch"
        aria-checked={checked}
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
    </label>
  );
}
