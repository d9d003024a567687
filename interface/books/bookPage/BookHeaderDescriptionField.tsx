import { FilePenLine } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { htmlToText } from '../../../shared/text/htmlToText';
import { textToHtml } from '../../../shared/text/plainText';
import { useTranslation } from '../../i18n';
import { Button, IconButton, TextArea, useOpener } from '../../ui';
import { goToEnd } from './HeaderLine';
import styles from './header.module.css';

/** What the book is about, kept as the content of its record. Only a save by hand stores it. */
export function BookHeaderDescriptionField({
  content,
  onSave,
}: {
  content: string;
  onSave(content: string): Promise<void>;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`book.projectPage.${key}`);
  const [edited, setEdited] = useState<{ content: string; text: string } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const isOpen = edited?.content === content;
  const opener = useOpener(isOpen);
  const description = htmlToText(content);

  if (!isOpen)
    return (
      <div className={styles.description}>
        {description || <span className={styles.empty}>{text('descriptionEmpty')}</span>}
        <IconButton
          ref={opener}
          label={text('editDescription')}
          icon={FilePenLine}
          size="small"
          onClick={() => setEdited({ content, text: description })}
        />
      </div>
    );

  async function save() {
    if (isSaving) return;
    const next = textToHtml(edited?.text ?? '');
    // Stored text may have marks that a plain field doesn't show: untouched, it keeps them.
    if (edited?.text === description || next === content) return setEdited(null);
    setIsSaving(true);
    try {
      await onSave(next);
      setEdited(null);
    } catch {
      // The field stays open with the text, for another try.
    }
    setIsSaving(false);
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const saves = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
    if (!saves && event.key !== 'Escape') return;
    event.preventDefault();
    if (saves) void save();
    else setEdited(null);
  };
  return (
    <div className={styles.form}>
      <TextArea
        autoFocus
        hideLabel
        label={text('editDescription')}
        placeholder={text('descriptionPlaceholder')}
        value={edited.text}
        onChange={(typed) => setEdited({ content, text: typed })}
        onFocus={goToEnd}
        onKeyDown={onKeyDown}
      />
      <footer>
        <Button tone="plain" onClick={() => setEdited(null)}>
          {t('common.cancel')}
        </Button>
        <Button disabled={isSaving} onClick={() => void save()}>
          {t('common.save')}
        </Button>
      </footer>
    </div>
  );
}
