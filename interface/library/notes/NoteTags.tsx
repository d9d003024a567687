import { useEffect, useLayoutEffect, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { Chip, onLeave, Select, TextField } from '../../ui';
import { getBookNotes } from './bookNotes';
import styles from './NoteEditor.module.css';
import { type NoteTagField, noteTagField } from './noteTagField';
import { collectNoteTags, parseNoteTags } from './noteTagTexts';

/** Edits a note's own tags, which are stored as one text. The workspace's tags are only suggestions. */
export function NoteTags({
  note,
  book,
  documents,
  onChange,
}: {
  note: DocumentRecord;
  book: DocumentRecord | null;
  documents: DocumentRecord[];
  /** Resolves to whether the tags were saved. */
  onChange(tags: string | null): Promise<boolean>;
}) {
  const t = useTranslation();
  const field = useTagField(note, onChange);
  const text = useStore(field.store, (state) => state.text);
  const stored = [...new Set(parseNoteTags(note.tags))];
  const suggestions = book
    ? collectNoteTags(getBookNotes(book.id, documents)).filter((name) => !stored.includes(name))
    : [];
  return (
    <div className={styles.tags}>
      <TextField
        label={t('pages.notes.metadata.tags')}
        placeholder={t('pages.notes.metadata.tagsPlaceholder')}
        value={text}
        onChange={field.setText}
        onBlur={onLeave(field.onBlur)}
        onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      />
      {stored.length > 0 && (
        <p>
          {stored.map((tag) => (
            <Chip
              key={tag}
              removeLabel={t('ai.chapterNotes.removeTag', { tag })}
              onRemove={() => field.change((tags) => tags.filter((other) => other !== tag))}
            >
              {tag}
            </Chip>
          ))}
        </p>
      )}
      {suggestions.length > 0 && (
        <Select
          hideLabel
          label={t('ai.chapterNotes.addExistingTag')}
          value=""
          onChange={(name) => field.change((tags) => [...tags, name])}
          options={[
            { value: '', label: t('ai.chapterNotes.addExistingTag') },
            ...suggestions.map((name) => ({ value: name, label: name })),
          ]}
        />
      )}
    </div>
  );
}

/** Returns the state of a note's tag field. Unsaved tags are saved when the field is unmounted. */
function useTagField(note: DocumentRecord, onChange: NoteTagField['save']): NoteTagField {
  const stored = note.tags ?? '';
  const [field] = useState(() => noteTagField(note));
  useLayoutEffect(() => {
    field.save = onChange;
  });
  useEffect(() => field.syncStored(stored), [field, stored]);
  useEffect(() => () => void field.flush(), [field]);
  return field;
}
