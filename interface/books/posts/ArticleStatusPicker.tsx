import { ChevronDown } from 'lucide-react';
import { type ArticleStatus, toArticleStatus } from '../../../shared/books/articleStatus';
import { getLocalizedArticleStatusOptions, useTranslation } from '../../i18n';
import { classes } from '../../ui';
import look from '../status/BookStatusPicker.module.css';
import styles from './ArticleStatusPicker.module.css';

/** Shows the status of a post or newsletter issue, and lets the author change it. */
export function ArticleStatusPicker({
  status,
  onChange,
  disabled,
  compact,
  className,
}: {
  status: string;
  onChange: (status: ArticleStatus) => void;
  disabled?: boolean;
  compact?: boolean;
  className?: string;
}) {
  const t = useTranslation();
  const options = getLocalizedArticleStatusOptions(t);
  const current = toArticleStatus(status);
  const label = options.find(({ value }) => value === current)?.label;
  return (
    // The select lies invisibly over the label: a visible one would be as wide as its longest option.
    <span
      data-status={current}
      className={classes(look.picker, compact && look.compact, styles.picker, className)}
    >
      <span aria-hidden="true">{label}</span>
      <ChevronDown />
      <select
        aria-label={t('editor.panel.status.ariaLabel')}
        title={label}
        value={current}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value as ArticleStatus)}
      >
        {options.map(({ value, label: name }) => (
          <option key={value} value={value}>
            {name}
          </option>
        ))}
      </select>
    </span>
  );
}
