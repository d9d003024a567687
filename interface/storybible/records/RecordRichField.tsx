import { EntityRichFieldNotice } from '../../editor/richField/EntityRichFieldNotice';
import { RichTextField } from '../../editor/richField/RichTextField';
import { useEntityRichField } from '../../editor/richField/useEntityRichField';
import { useTranslation } from '../../i18n';
import { Button } from '../../ui';
import type { RecordEditing, RichFieldName, StoryRecord } from './recordEditing';
import styles from './records.module.css';

/** The rich-text field of a record with autosave. */
export function RecordRichField<Stored extends StoryRecord, Form extends object>({
  editing,
  field,
  plain,
  label,
  placeholder,
  resizable,
  onChange,
  onBlur,
  onDiscard,
}: {
  editing: RecordEditing<Stored, Form>;
  field: RichFieldName;
  /** The stored text without its formatting. */
  plain: string;
  label: string;
  placeholder?: string;
  resizable?: boolean;
  /** Gets the new text without its formatting. */
  onChange(plain: string): void;
  onBlur(): void;
  /** Discards all unsaved changes of the record. */
  onDiscard(): void;
}) {
  const t = useTranslation();
  // Not the record in the list: if that is in another book than this one, the unsaved text would be dropped.
  const { id: entityId, projectId, manuscriptId } = editing.record;
  const text = useEntityRichField(
    { ...field, entityId, projectId, manuscriptId },
    plain,
    true,
    editing.richText,
  );
  return (
    <div className={styles.rich}>
      <span aria-hidden="true">{label}</span>
      <RichTextField
        {...{ label, placeholder, resizable, onBlur }}
        value={text.value}
        inputFormat={text.inputFormat}
        disabled={!text.ready}
        toolbarAlwaysVisible
        onChange={(html) => {
          text.update(html);
          onChange(text.project(html));
        }}
      />
      <EntityRichFieldNotice
        error={text.error}
        conflict={text.conflict}
        confirmed={text.confirmed}
        onConfirm={text.setConfirmed}
      />
      {text.error && (
        <Button size="small" onClick={onDiscard} className={styles.discard}>
          {t('storyBible.characters.discard')}
        </Button>
      )}
    </div>
  );
}
