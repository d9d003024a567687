import { useEffect, useRef, useState } from 'react';
import { getBookNotes } from '../../../shared/books/bookNotes';
import type { DocumentRecord } from '../../../shared/records';
import { registerPendingSaves } from '../../editor/saving/pageHooks';
import { useTranslation } from '../../i18n';
import { Chip, Select, TextField } from '../../ui';
import styles from './NoteEditor.module.css';
import { collectNoteTags, formatNoteTags, parseNoteTags } from './noteTagTexts';

/** The note's own tags, kept as one text; the workspace's tags are only suggested here. */
export function NoteTags({
  note,
  book,
  documents,
  isBusy,
  onChange,
}: {
  note: DocumentRecord;
  book: DocumentRecord | null;
  documents: DocumentRecord[];
  isBusy: boolean;
  /** Answers whether they were saved. */
  onChange(tags: string | null): Promise<boolean>;
}) {
  const t = useTranslation();
  const stored = parseNoteTags(note.tags);
  const store = (tags: readonly string[]) => onChange(formatNoteTags(tags) || null);
  // The press that removes a tag also leaves the field, and waits for what was typed there to be stored.
  const [unwanted, setUnwanted] = useState<string | null>(null);
  useEffect(() => {
    if (unwanted === null || isBusy) return;
    setUnwanted(null);
    void store(stored.filter((tag) => tag !== unwanted));
  });
  const suggestions = book
    ? collectNoteTags(getBookNotes(book.id, documents)).filter((name) => !stored.includes(name))
    : [];
  return (
    <div className={styles.tags}>
      {/* Tags that were changed elsewhere replace what stands in the field. */}
      <TagTextField key={note.tags} stored={note.tags ?? ''} disabled={isBusy} onLeave={store} />
      {stored.length > 0 && (
        <p>
          {[...new Set(stored)].map((tag) => (
            <Chip
              key={tag}
              removeLabel={t('ai.chapterNotes.removeTag', { tag })}
              onRemove={() => setUnwanted(tag)}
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
          disabled={isBusy}
          onChange={(name) => void store([...stored, name])}
          options={[
            { value: '', label: t('ai.chapterNotes.addExistingTag') },
            ...suggestions.map((name) => ({ value: name, label: name })),
          ]}
        />
      )}
    </div>
  );
}

/** Saved when it is left, also by going to another note or by closing the window. */
function TagTextField({
  stored,
  disabled,
  onLeave,
}: {
  stored: string;
  disabled: boolean;
  onLeave(tags: string[]): Promise<boolean>;
}) {
  const t = useTranslation();
  const [text, setText] = useState(stored);
  const latest = useRef({ text, onLeave });
  latest.current = { text, onLeave };

  const [saving] = useState(() => {
    let saved = stored;
    let running: Promise<void> | null = null;
    const written = () => formatNoteTags(parseNoteTags(latest.current.text));
    const save = async () => {
      const sent = written();
      setText(sent);
      if (sent !== saved && (await latest.current.onLeave(parseNoteTags(sent)))) saved = sent;
    };
    return {
      hasPendingSave: () => written() !== saved,
      flush() {
        running ??= save().finally(() => {
          running = null;
        });
        return running;
      },
    };
  });
  useEffect(() => {
    const leaveRegistry = registerPendingSaves(saving);
    return () => {
      leaveRegistry();
      if (saving.hasPendingSave()) void saving.flush();
    };
  }, [saving]);

  return (
    <TextField
      label={t('pages.notes.metadata.tags')}
      placeholder={t('pages.notes.metadata.tagsPlaceholder')}
      disabled={disabled}
      value={text}
      onChange={setText}
      onBlur={() => void saving.flush()}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
    />
  );
}
