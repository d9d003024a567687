import { ChevronDown, ChevronUp } from 'lucide-react';
import { type MouseEvent, useCallback, useState } from 'react';
import { MANUSCRIPT_STATUSES, type ManuscriptStatus, parseManuscriptStatus } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { classes, Popup, walkResults } from '../../ui';
import styles from './BookStatusPicker.module.css';
import { computeMenuPosition, type MenuPosition } from './menuPosition';

interface BookStatusPickerProps {
  /** The stored status. An unknown value is shown as "Draft". */
  status: unknown;
  onChange: (status: ManuscriptStatus) => void;
  compact?: boolean;
  menuAlign?: 'start' | 'end';
  className?: string;
}

/** Shows a book's status, with a menu to change it. On a card, clicks on it don't open the book. */
export function BookStatusPicker({
  status,
  onChange,
  compact,
  menuAlign = 'start',
  className,
}: BookStatusPickerProps) {
  const t = useTranslation();
  const [button, setButton] = useState<Element | null>(null);
  const [placement, setPlacement] = useState<MenuPosition['placement']>('bottom');
  const current = parseManuscriptStatus(status);
  const Chevron = button && placement === 'bottom' ? ChevronUp : ChevronDown;

  const place = useCallback(
    (anchor: Element, { offsetWidth: width, offsetHeight: height }: HTMLElement) => {
      const position = computeMenuPosition(anchor.getBoundingClientRect(), { width, height }, menuAlign);
      setPlacement(position.placement);
      return position;
    },
    [menuAlign],
  );
  const toggle = (event: MouseEvent) => {
    event.stopPropagation();
    setButton(button ? null : event.currentTarget);
  };
  const choose = (event: MouseEvent, chosen: ManuscriptStatus) => {
    event.stopPropagation();
    setButton(null);
    onChange(chosen);
  };

  return (
    <>
      <button
        type="button"
        aria-haspopup="listbox"
        aria-expanded={button !== null}
        data-status={current}
        onClick={toggle}
        className={classes(styles.picker, compact && styles.compact, className)}
      >
        {t(`manuscriptStatuses.${current}`)}
        <Chevron />
      </button>
      {button && (
        <Popup
          anchor={button}
          place={place}
          label={t(`manuscriptStatuses.${current}`)}
          role="listbox"
          onClose={() => setButton(null)}
          onKeyDown={walkResults}
          className={styles.menu}
        >
          {MANUSCRIPT_STATUSES.map((option) => (
            <button
              key={option}
              type="button"
              role="option"
              aria-selected={option === current}
              data-autofocus={option === current || undefined}
              data-status={option}
              onClick={(event) => choose(event, option)}
              className={classes('book-status-option', styles.option)}
            >
              {t(`manuscriptStatuses.${option}`)}
            </button>
          ))}
        </Popup>
      )}
    </>
  );
}
