import { type ReactNode, useCallback, useId, useState } from 'react';
import { useTranslation } from '../../i18n';
import { Switch, useWindowEvent } from '../../ui';
import { useToast } from '../../ui/toasts';
import styles from './settingsParts.module.css';

/** A section of a settings tab, with a title. */
export function SettingsSection({
  titleId,
  title,
  line,
  action,
  children,
}: {
  /** The title's element id, for a switch that is labelled by the title. */
  titleId?: string;
  title: string;
  line?: ReactNode;
  /** Buttons at the right of the title. */
  action?: ReactNode;
  children?: ReactNode;
}) {
  const ownId = useId();
  const id = titleId ?? ownId;
  return (
    <section aria-labelledby={id} className={styles.section}>
      <header>
        <h2 id={id}>{title}</h2>
        {action}
      </header>
      {line && <p>{line}</p>}
      {children}
    </section>
  );
}

/** A switch with "On" or "Off" beside it. Another element is its label. */
export function OnOffSwitch({
  enabled,
  isSaving,
  ...rest
}: {
  enabled: boolean;
  disabled?: boolean;
  isSaving?: boolean;
  'aria-labelledby': string;
  'aria-describedby'?: string;
  onToggle(): void;
}) {
  const t = useTranslation();
  const { onToggle, ...names } = rest;
  return (
    <Switch
      {...names}
      className={styles.onOff}
      label={isSaving ? '…' : t(enabled ? 'common.on' : 'common.off')}
      checked={enabled}
      onChange={onToggle}
    />
  );
}

export function SettingsToggleRow({
  id,
  label,
  description,
  enabled,
  disabled,
  onToggle,
}: {
  id: string;
  label: string;
  description?: string;
  enabled: boolean;
  disabled?: boolean;
  onToggle(): void;
}) {
  return (
    <div className={styles.row} data-settings-toggle={id}>
      <div>
        <span id={`${id}-label`}>{label}</span>
        {description && <p id={`${id}-description`}>{description}</p>}
      </div>
      <OnOffSwitch
        enabled={enabled}
        disabled={disabled}
        aria-labelledby={`${id}-label`}
        aria-describedby={description && `${id}-description`}
        onToggle={onToggle}
      />
    </div>
  );
}

/**
 * A stored preference, and a function that changes it. Each change starts from the stored value, so that two quick ones
 * don't undo each other. If a change can't be stored, an error is shown, and the old value stays.
 */
export function usePreference<Value>(
  read: () => Value,
  write: (value: Value) => void,
  changedEvent: string,
): [value: Value, change: (next: (stored: Value) => Value) => void] {
  const t = useTranslation();
  const { showToast } = useToast();
  const [value, setValue] = useState(read);
  useWindowEvent(
    changedEvent,
    useCallback(() => setValue(read()), [read]),
  );
  const change = (next: (stored: Value) => Value) => {
    const wanted = next(read());
    try {
      write(wanted);
    } catch (error) {
      console.error(error);
    }
    const stored = read();
    setValue(stored);
    if (JSON.stringify(stored) !== JSON.stringify(wanted)) showToast(t('common.couldNotSave'), 'error');
  };
  return [value, change];
}
