/*
 * Shows the front, spine and back images of a book's cover, and lets the author replace or remove
 * each. Setting `choosing` to a role opens the media picker; picking an image there, or pressing
 * the remove button, leads to `assign`. That saves one role at a time and hands the changed book
 * to the parent. The panel keeps no copy of the covers: it reads them from the `book` prop on each
 * render.
 */
import { Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { getBookCoverMediaIds } from '../../../shared/books/bookStructure';
import type { BookCoverRole, DocumentRecord } from '../../../shared/records';
import { MediaLibraryPickerDialog } from '../../editor/images/MediaLibraryPickerDialog';
import { useTranslation } from '../../i18n';
import { getBookCoverPaths } from '../../preview/covers/coverFrame';
import { useBookCoverImages } from '../../preview/covers/loaders';
import { Button, IconButton, StatusCallout, tooltip } from '../../ui';
import { Panel } from '../../ui/Panel';
import styles from '../../ui/panels.module.css';

const ROLES: readonly BookCoverRole[] = ['front', 'spine', 'back'];

/** The images of a book's cover. Its state belongs to that book: remount it for another. */
export function BookCoversPanel({
  book,
  onDocumentsChanged,
}: {
  book: DocumentRecord;
  onDocumentsChanged(documents: DocumentRecord[]): void;
}) {
  const t = useTranslation();
  const paths = getBookCoverPaths(book);
  // The default gives `front` a value for the lookup by role below. A front id from the layout
  // settings replaces it, since it is spread later.
  const mediaIds = { front: null, ...getBookCoverMediaIds(book.layoutSettings) };
  const [choosing, setChoosing] = useState<BookCoverRole | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const isAssigning = useRef(false); // a ref, because a second click can come before a new state is rendered
  const chooseLabel = (role: BookCoverRole) => t(paths[role] ? 'book.covers.replace' : 'book.covers.choose');

  // Saves the image of one role; a `mediaId` of null removes it. The promise rejects when saving
  // fails, so every caller has to handle that.
  async function assign(role: BookCoverRole, mediaId: string | null) {
    // A call during another save does nothing and counts as no error.
    if (isAssigning.current) return;
    isAssigning.current = true;
    setIsBusy(true);
    setHasFailed(false);
    try {
      const { document } = await window.lorewick.documents.setBookCoverComponent({
        projectId: book.projectId,
        manuscriptId: book.id,
        role,
        mediaId,
      });
      onDocumentsChanged([document]);
      // Reached only after a successful save, so the picker stays open after a failure.
      setChoosing(null);
    } catch {
      setHasFailed(true);
      // Thrown again with a translated message, because the picker receives this promise. The
      // remove button discards the error, as the callout already shows the failure.
      throw new Error(t('book.covers.saveFailed'));
    } finally {
      // Must happen after a failure too, or the panel would ignore every later save.
      isAssigning.current = false;
      setIsBusy(false);
    }
  }

  return (
    <Panel title={t('book.covers.heading')}>
      <ul className={styles.covers}>
        {ROLES.map((role) => {
          // Also goes into the labels of the buttons, whose visible text can be the same for all
          // three covers.
          const caption = t(`book.covers.${role}`);
          return (
            <li key={role}>
              <h3>{caption}</h3>
              <div className={styles.cover}>
                <Cover role={role} path={paths[role]} />
              </div>
              <div className={styles.coverActions}>
                <Button
                  size="small"
                  disabled={isBusy}
                  aria-label={`${chooseLabel(role)} · ${caption}`}
                  {...tooltip(t('book.covers.choose'))}
                  onClick={() => setChoosing(role)}
                >
                  {chooseLabel(role)}
                </Button>
                {/* A cover can still be removed if its image is missing in the media library. */}
                {(paths[role] || mediaIds[role]) && (
                  <IconButton
                    label={`${t('book.covers.remove')} · ${caption}`}
                    icon={Trash2}
                    disabled={isBusy}
                    onClick={() => void assign(role, null).catch(() => {})}
                  />
                )}
              </div>
            </li>
          );
        })}
      </ul>
      {hasFailed && <StatusCallout variant="error">{t('book.covers.saveFailed')}</StatusCallout>}
      {choosing && (
        <MediaLibraryPickerDialog
          open
          projectId={book.projectId}
          title={`${chooseLabel(choosing)} · ${t(`book.covers.${choosing}`)}`}
          selectedFilePath={paths[choosing]}
          onClose={() => !isAssigning.current && setChoosing(null)}
          onSelect={({ id }) => assign(choosing, id)}
        />
      )}
    </Panel>
  );
}

/** Loads only its own image, so that the other two stay visible when it is replaced. */
function Cover({ role, path }: { role: BookCoverRole; path: string | null }) {
  const t = useTranslation();
  // The computed key comes last and overrides its null. For the spine, only `spine` carries a path
  // and the other two stay null.
  const { [role]: image } = useBookCoverImages({ front: null, spine: null, back: null, [role]: path });
  if (image) return <img src={image.src} alt={t(`book.covers.${role}`)} />;
  // With a path, null means that the image can't be shown and undefined that it is still loading.
  // Without a path the cover is empty.
  const text = path ? (image === null ? 'book.covers.unavailable' : 'common.loading') : 'book.covers.empty';
  return <p className="meta">{t(text)}</p>;
}
