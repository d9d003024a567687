import { Lock } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ThemeOption } from '../../../shared/themes';
import { CardButton, classes } from '..';
import styles from './choices.module.css';

/** Three stripes in the colours of the theme `option`, whatever theme is active. */
export const ThemePreviewSwatch = ({
  option,
  className,
}: {
  option: Pick<ThemeOption, 'value'>;
  className?: string;
}) => (
  <span aria-hidden="true" data-theme={option.value} className={classes(styles.swatch, className)}>
    <i />
    <i />
    <i />
  </span>
);

export function ThemeCard({
  option,
  isChosen,
  isLocked,
  description = option.description,
  onChoose,
  children,
}: {
  option: ThemeOption;
  isChosen: boolean;
  isLocked?: boolean;
  description?: string;
  onChoose(): void;
  /** For a locked theme: the progress towards unlocking it. */
  children?: ReactNode;
}) {
  return (
    <CardButton className={styles.theme} aria-pressed={isChosen} disabled={isLocked} onClick={onChoose}>
      <b>
        <ThemePreviewSwatch option={option} />
        {option.label}
        {isLocked && <Lock />}
      </b>
      <small>{description}</small>
      {children}
    </CardButton>
  );
}
