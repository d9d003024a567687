import { FilePenLine } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { htmlToText } from '../../../shared/text/htmlToText';
import { textToHtml } from '../../../shared/text/plainText';
import { useTranslation } from '../../i18n';
import { Button, goToEnd, IconButton, TextArea } from '../../ui';
import styles from './header.module.css';
import { useEditedText } from './useEditedText';

/** A book's description, stored as `content` of its record. It is saved with the button or Ctrl+Enter, not on blur. */
export function BookHeaderDescriptionField({
  content,
  onSave,
}: {
  content: string;
  onSave(content: string): Promise<void>;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`book.projectPage.${key}`);
  const description = htmlToText(content);
  // The field drops formatting that the stored text may have, so an unchanged description isn't saved.
  const edit = useEditedText({
    stored: content,
    text: description,
    onSave: (typed) => onSave(textToHtml(typed)),
  });

  if (edit.typed === null)
    return (
      <div className={styles.description}>
        {description || <span className={styles.empty}>{text('descriptionEmpty')}</span>}
        <IconButton
          ref={edit.opener}
          label={text('editDescription')}
          icon={FilePenLine}
          size="small"
          onClick={edit.open}
        />
      </div>
    );

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const saves = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
    if (!saves && event.key !== 'Escape') return;
    event.preventDefault();
    if (saves) void edit.save();
    else if (!edit.isChanged) edit.close(); // a long text must not be lost with one key
  };
  return (
    <div className={styles.form}>
      <TextArea
        ref={edit.field}
        autoFocus
        hideLabel
        label={text('editDescription')}
        placeholder={text('descriptionPlaceholder')}
        readOnly={edit.isSaving}
        value={edit.typed}
        onChange={edit.type}
        onFocus={goToEnd}
        onKeyDown={onKeyDown}
      />
      <footer>
        <Button tone="plain" onClick={edit.close}>
          {t('common.cancel')}
        </Button>
        <Button disabled={edit.isSaving} onClick={() => void edit.save()}>
          {t('common.save')}
        </Button>
      </footer>
    </div>
  );
}
