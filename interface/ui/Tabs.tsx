import type { LucideIcon } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useId } from 'react';
import { classes } from './classes';
import styles from './Tabs.module.css';
import { tooltip } from './tooltip';

interface TabOption<Value extends string = string> {
  value: Value;
  label: string;
  icon?: LucideIcon;
  /** In a `SegmentedControl`: a tooltip that says more than the label. */
  hint?: string;
  /** Shown in grey after the label of a tab. */
  count?: number;
  /** A grey second line of a tab. */
  detail?: string;
  disabled?: boolean;
}

/** Arrow keys, Home and End move the focus along a row of buttons, and click the button that gets it. */
function moveWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')];
  const at = buttons.indexOf(event.target as HTMLButtonElement);
  const to = { ArrowRight: at + 1, ArrowLeft: at - 1, Home: 0, End: -1 }[event.key];
  if (at < 0 || to === undefined) return;
  event.preventDefault();
  const next = buttons.at(to % buttons.length);
  next?.focus();
  next?.click();
}

interface TabsProps<Value extends string> {
  /** The accessible name of the row of tabs. */
  label: string;
  /** null if no tab is selected: then the Tab key reaches each of them. */
  value: Value | null;
  onChange: (value: Value) => void;
  tabs: readonly TabOption<Value>[];
  /** Icons alone, with tooltips. */
  iconsOnly?: boolean;
  /** Tooltips in addition to the labels, for a style sheet that hides the labels in a narrow column. */
  tooltips?: boolean;
  /** Prefixes of element ids, for callers that render the panels. With `children`, `panel` is the whole id. */
  ids?: { tab: string; panel: string };
  /** Shares the whole width between the tabs. */
  fill?: boolean;
  /** Looks like a SegmentedControl: for tabs inside a tab. */
  asSegment?: boolean;
  className?: string;
  /** The content of the selected tab. */
  children?: ReactNode;
}

/** For different contents. To switch between views of the same content, use `SegmentedControl`. */
export function Tabs<Value extends string>({
  label,
  value,
  onChange,
  tabs,
  iconsOnly,
  tooltips = iconsOnly,
  ids,
  fill,
  asSegment,
  className,
  children,
}: TabsProps<Value>) {
  const id = useId();
  const tabId = (tab: Value | null) => `${ids?.tab ?? id}-${tab}`;
  const panelId = children ? (ids?.panel ?? `${id}-panel`) : ids && `${ids.panel}-${value}`;
  return (
    <>
      <div
        role="tablist"
        aria-label={label}
        onKeyDown={moveWithArrows}
        className={classes(asSegment ? styles.segment : styles.tabs, fill && styles.fill, className)}
      >
        {tabs.map(({ value: tab, label: name, icon: Icon, count, detail, disabled }) => (
          <button
            key={tab}
            id={tabId(tab)}
            type="button"
            role="tab"
            aria-selected={tab === value}
            aria-controls={children || tab === value ? panelId : undefined}
            tabIndex={tab === value || value === null ? 0 : -1}
            disabled={disabled}
            onClick={() => onChange(tab)}
            className={classes(!asSegment && styles.tab, detail && styles.tall)}
            {...(tooltips && { 'aria-label': name, ...tooltip(name) })}
          >
            {Icon && <Icon />}
            {!iconsOnly && (
              <span>
                {name}
                {count !== undefined && <i> {count}</i>}
                {detail && <small>{detail}</small>}
              </span>
            )}
          </button>
        ))}
      </div>
      {children && (
        <div id={panelId} role="tabpanel" aria-labelledby={tabId(value)}>
          {children}
        </div>
      )}
    </>
  );
}

interface SegmentedControlProps<Value extends string> {
  /** The accessible name of the group. */
  label: string;
  value: Value;
  onChange: (value: Value) => void;
  options: readonly TabOption<Value>[];
  iconsOnly?: boolean;
  className?: string;
}

export function SegmentedControl<Value extends string>({
  label,
  value,
  onChange,
  options,
  iconsOnly,
  className,
}: SegmentedControlProps<Value>) {
  return (
    <fieldset aria-label={label} className={classes(styles.segment, iconsOnly && styles.icons, className)}>
      {options.map(({ value: option, label: name, icon: Icon, hint, disabled }) => (
        <button
          key={option}
          type="button"
          aria-pressed={option === value}
          disabled={disabled}
          onClick={() => onChange(option)}
          {...tooltip(hint ?? (iconsOnly ? name : undefined))}
          aria-label={iconsOnly ? name : undefined}
        >
          {Icon && <Icon />}
          {!iconsOnly && name}
        </button>
      ))}
    </fieldset>
  );
}
