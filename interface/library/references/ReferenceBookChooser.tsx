/*
 * Shows the chosen books as removable chips and, in a popup, a searchable checklist of the known
 * books. No selection is kept here: `value` comes from the parent, and a toggle or removal hands a
 * complete new id array to `onChange`. Local state covers only the popup's anchor and, inside the
 * list, the search text and the number of rows shown. Those last two start afresh when the popup
 * is opened again, because the list is mounted only while it is open.
 */
import { Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import type { ReferenceBookRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { useTranslation } from '../../i18n';
import { Button, Checkbox, Chip, Popup, SearchField, tooltip } from '../../ui';
import styles from './ReferenceBookChooser.module.css';

/**
 * Rows shown at first, and added by each press of the button below the list. With 70 matches the
 * list shows 30, then 60, then all 70, and the button disappears.
 */
const STEP = 30;

interface ReferenceBookChooserProps {
  books: readonly ReferenceBookRecord[];
  /** The ids of the chosen books, some of which may be deleted. */
  value: readonly string[];
  onChange(ids: string[]): void;
}

/** Chooses the books, from all projects, that an entry is associated with. */
export function ReferenceBookChooser({ books, value, onChange }: ReferenceBookChooserProps) {
  const t = useTranslation();
  // The add button while the popup is open, null while it is closed. It both places the popup and
  // serves as the open flag.
  const [anchor, setAnchor] = useState<Element | null>(null);
  const addButton = useRef<HTMLButtonElement>(null);
  // Works on the id alone, so the id of a deleted book can be removed too.
  const remove = (id: string) => onChange(value.filter((kept) => kept !== id));
  return (
    <section aria-label={t('references.books')} className={styles.chooser}>
      <h3>{t('references.books')}</h3>
      {value.length === 0 && <p className="meta">{t('references.unassociated')}</p>}
      {value.map((id) => {
        // Undefined for a deleted book. Its chip still appears, with the id in the tooltip and
        // remove label, so that the association can be taken away.
        const book = books.find((known) => known.id === id);
        return (
          <Chip
            key={id}
            removeLabel={t('references.removeBook', { title: book?.title ?? id })}
            onRemove={() => {
              remove(id);
              // The removed chip takes the focus with it, so the next frame moves the focus to a
              // button that remains.
              requestAnimationFrame(() => addButton.current?.focus());
            }}
          >
            <span {...tooltip(book ? `${book.title} (${book.projectName})` : id)} className={styles.title}>
              {book?.title ?? t('references.unavailableBook')}
            </span>
          </Chip>
        );
      })}
      <Button
        ref={addButton}
        tone="plain"
        size="small"
        icon={Plus}
        aria-expanded={anchor !== null}
        onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      >
        {t('references.addBook')}
      </Button>
      {anchor && (
        <Popup
          keepHeight
          anchor={anchor}
          onClose={() => setAnchor(null)}
          label={t('references.addBook')}
          width={320}
        >
          <BookList
            books={books}
            value={value}
            onToggle={(id, isChosen) => (isChosen ? onChange([...value, id]) : remove(id))}
          />
        </Popup>
      )}
    </section>
  );
}

function BookList({
  books,
  value,
  onToggle,
}: Pick<ReferenceBookChooserProps, 'books' | 'value'> & { onToggle(id: string, isChosen: boolean): void }) {
  const t = useTranslation();
  const [query, setQuery] = useState('');
  const [shown, setShown] = useState(STEP);
  const wanted = foldText(query.trim());
  // Title and project name are searched as one string, so a query can match either, or run from
  // the end of the title into the project name.
  const found = books.filter(({ title, projectName }) =>
    foldText(`${title} ${projectName}`).includes(wanted),
  );
  return (
    <div className={styles.picker}>
      <SearchField
        label={t('references.searchBooks')}
        value={query}
        onChange={(text) => {
          setQuery(text);
          // Otherwise a list that was extended for one query would stay extended for the next.
          setShown(STEP);
        }}
      />
      {found.length === 0 ? (
        <p className="meta">{t(books.length > 0 ? 'references.noMatchingBooks' : 'references.noBooks')}</p>
      ) : (
        <ul>
          {found.slice(0, shown).map(({ id, title, projectName }) => (
            <li key={id}>
              <Checkbox
                label={title}
                hint={projectName}
                checked={value.includes(id)}
                onChange={(isChosen) => onToggle(id, isChosen)}
              />
            </li>
          ))}
        </ul>
      )}
      {found.length > shown && (
        <Button tone="plain" size="small" onClick={() => setShown(shown + STEP)}>
          {t('references.moreBooks')}
        </Button>
      )}
    </div>
  );
}
