import { useTranslation } from '../../i18n';
import { Checkbox, StatusCallout } from '../../ui';
import styles from './RichTextField.module.css';

/** The message under a formatted field whose text couldn't be loaded, or whose formatting doesn't match its text. */
export function EntityRichFieldNotice({
  error,
  conflict,
  confirmed,
  onConfirm,
}: {
  error: string;
  conflict: boolean;
  /** The author agreed that the next save replaces the stored formatting. */
  confirmed: boolean;
  onConfirm: (confirmed: boolean) => void;
}) {
  const t = useTranslation();
  if (error) {
    return (
      <StatusCallout variant="error" compact>
        {error}
      </StatusCallout>
    );
  }
  if (!conflict) return null;
  return (
    <StatusCallout variant="warning" compact>
      {t('storyBible.richText.conflict')}
      <Checkbox
        label={t('storyBible.richText.confirm')}
        checked={confirmed}
        onChange={onConfirm}
        className={styles.confirm}
      />
    </StatusCallout>
  );
}
