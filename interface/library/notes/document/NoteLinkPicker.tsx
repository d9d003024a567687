/*
 * Renders one of two views of a note's parent: a line with its label and an edit button, or a form
 * for choosing another one. The `edit` state holds an unsaved choice together with the parent it
 * was made for, and `chosen` is derived from both on each render, which decides the view. Saving
 * sends the choice to `updateNoteMetadata` and hands the returned documents to the panel. The new
 * parent shows only once it arrives through the props.
 */
import { Link2 } from 'lucide-react';
import { type FormEvent, useMemo, useRef, useState } from 'react';
import { documentIndex } from '../../../../shared/books/documentBooks';
import type { ToolProperties } from '../../../editor/panel/tools';
import { useTranslation } from '../../../i18n';
import { Button, Select, useEscape } from '../../../ui';
import styles from './NoteLinkPicker.module.css';
import { getNoteLinkTargets } from './noteLinks';

/**
 * The select works with string values, so "no parent" needs a value of its own; `save` turns it
 * back into null.
 */
const STANDALONE = 'none';

/** Shows what a note is attached to, and lets the author change it. */
export function NoteLinkPicker({ document: note, panel }: ToolProperties) {
  const { documents, terms, onDocumentsChanged } = panel;
  const t = useTranslation();
  const [edit, setEdit] = useState<{ from: string | null; to: string } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const editButton = useRef<HTMLButtonElement>(null);
  const targets = useMemo(() => getNoteLinkTargets(documents, terms), [documents, terms]);

  // The parent may be of a type that isn't offered as a target, so the label falls back in steps:
  // a chapter shows as "Saltmarrow · Ebb", a scene by its bare title, and no parent as the
  // standalone text.
  const parent = documentIndex(documents)(note.parentId ?? '');
  const target = targets.find(({ id }) => id === parent?.id);
  const parentLabel = target?.label ?? parent?.title ?? t('pages.notes.metadata.standalone');
  // The form closes if the note was attached to something else meanwhile.
  const chosen = edit?.from === note.parentId ? edit.to : null;

  const open = () => {
    setHasFailed(false);
    // `from` remembers the parent at this moment, for the comparison behind `chosen`.
    setEdit({ from: note.parentId, to: parent?.id ?? STANDALONE });
  };
  const close = () => {
    setEdit(null);
    // The edit button exists again only after the form has been replaced, hence the wait for a
    // frame. Focus that has already moved to another element is left there.
    requestAnimationFrame(() => {
      if (document.activeElement === document.body) editButton.current?.focus();
    });
  };
  useEscape(close, chosen !== null && !isSaving);

  async function save(event: FormEvent) {
    event.preventDefault();
    setIsSaving(true);
    setHasFailed(false);
    try {
      const parentId = chosen === STANDALONE ? null : chosen;
      const answer = await window.lorewick.documents.updateNoteMetadata({ documentId: note.id, parentId });
      onDocumentsChanged(answer.documents);
      // Reached only on success. After a failure `edit` stays as it is, so the form keeps the
      // choice beside the error.
      close();
    } catch {
      setHasFailed(true);
    }
    setIsSaving(false);
  }

  if (chosen === null)
    return (
      <p className={styles.line}>
        <Link2 />
        <span title={parentLabel}>{parentLabel}</span>
        <button
          ref={editButton}
          type="button"
          aria-label={t('pages.notes.metadata.changeLink')}
          onClick={open}
        >
          {t('common.edit')}
        </button>
      </p>
    );
  return (
    <form className={styles.form} onSubmit={save}>
      <Select
        autoFocus
        hideLabel
        label={t('pages.notes.metadata.linkedTo')}
        error={hasFailed && t('pages.notes.metadata.saveError')}
        value={chosen}
        onChange={(to) => setEdit({ from: note.parentId, to })}
        disabled={isSaving}
        options={[
          { value: STANDALONE, label: t('pages.notes.metadata.none') },
          // The document that the note is attached to is shown even if it can't be chosen, e.g. a scene.
          ...(parent && !target ? [{ value: parent.id, label: parent.title, hidden: true }] : []),
          ...targets.map(({ id, label, groupLabel }) => ({ value: id, label, group: groupLabel })),
        ]}
      />
      <Button type="submit" busy={isSaving}>
        {t('common.save')}
      </Button>
      <Button tone="plain" disabled={isSaving} onClick={close}>
        {t('common.cancel')}
      </Button>
    </form>
  );
}
