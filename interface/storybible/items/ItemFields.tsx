/*
 * Lays out the text fields of an item: identity first, then story and notes in sections that can
 * be collapsed. It keeps no text itself; each change goes to the parent with the name of its
 * field, and the new text returns through `form`.
 */
import { useTranslation } from '../../i18n';
import { TextArea, TextField } from '../../ui';
import { StoryBibleCollapsibleSection } from '../fields';
import type { ItemField, ItemForm } from './itemLists';
import styles from './items.module.css';

interface ItemFieldsProps {
  form: ItemForm;
  busy: boolean;
  onChange(field: ItemField, text: string): void;
}

export function ItemFields({ form, busy, onChange }: ItemFieldsProps) {
  const t = useTranslation();
  // One field name serves as translation key, as key of the form and as the first argument of
  // `onChange`. `bind('status')`, for example, takes its label from `items.fields.status` and
  // shows `form.status`, so a new field also needs a text under `items.fields`.
  const bind = (field: ItemField) => ({
    label: t(`items.fields.${field}`),
    value: form[field],
    disabled: busy,
    onChange: (text: string) => onChange(field, text),
  });
  return (
    <div className={styles.fields}>
      <section className={styles.identity}>
        <h3>{t('items.identity')}</h3>
        <div className={styles.pair}>
          <TextField {...bind('name')} required />
          <TextField {...bind('category')} />
          <TextField {...bind('aliases')} />
          <TextField {...bind('status')} />
        </div>
        <TextArea {...bind('description')} rows={5} />
        <TextArea {...bind('appearance')} />
      </section>
      <StoryBibleCollapsibleSection title={t('items.story')}>
        <TextArea {...bind('history')} />
        <TextArea {...bind('significance')} />
      </StoryBibleCollapsibleSection>
      <StoryBibleCollapsibleSection title={t('items.additional')}>
        <TextArea {...bind('notes')} />
      </StoryBibleCollapsibleSection>
    </div>
  );
}
