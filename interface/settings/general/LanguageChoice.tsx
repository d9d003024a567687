import type { AppLocale } from '../../../shared/locales';
import { localeOptions, useLocale } from '../../i18n';
import { CardButton } from '../../ui';
import styles from '../../ui/theme/choices.module.css';

/** A button for each language, which changes that of the whole interface at once. */
export function LanguageChoice({ onChoose }: { onChoose(locale: AppLocale): void }) {
  const { locale, setLocale } = useLocale();
  return (
    <div className={styles.languages}>
      {localeOptions.map(({ value, label, nativeLabel }) => (
        <CardButton
          key={value}
          lang={value}
          aria-pressed={value === locale}
          onClick={() => {
            setLocale(value);
            onChoose(value);
          }}
        >
          <b>{nativeLabel}</b>
          <small>{label}</small>
        </CardButton>
      ))}
    </div>
  );
}
