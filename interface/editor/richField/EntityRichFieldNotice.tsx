import { useTranslation } from '../../i18n';
import { Checkbox, StatusCallout } from '../../ui';
import styles from './RichTextField.module.css';

/** Under a formatted field whose stored formatting cannot be used as it is. */
export function EntityRichFieldNotice({
  error,
  conflict,
  confirmed,
  onConfirm,
}: {
  error: string;
  /** The formatting does not fit the plain text any more, or has a form that is not known. */
  conflict: boolean;
  /** The author agreed to replace it with the next save. */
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
