import type { CSSProperties } from 'react';
import { storyBibleColorOptions } from '../../../shared/storybible/storyBibleColors';
import { useTranslation } from '../../i18n';
import styles from './fields.module.css';

export function ColorSwatches({
  value,
  onChange,
  disabled,
}: {
  value: string;
  onChange(color: string): void;
  disabled?: boolean;
}) {
  const t = useTranslation();
  return (
    <fieldset className={styles.colors} disabled={disabled}>
      <legend>{t('storyBible.shared.color')}</legend>
      {storyBibleColorOptions.map((color) => (
        <button
          key={color}
          type="button"
          aria-label={t('storyBible.shared.setColor', { color })}
          aria-pressed={color === value}
          style={{ '--swatch': color } as CSSProperties}
          onClick={() => onChange(color)}
        />
      ))}
    </fieldset>
  );
}
