import { Folder } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { flattenBookChapters, sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { BookCover } from '../../preview/covers/BookCover';
import { BookCoverMediaDialog } from '../../preview/covers/BookCoverMediaDialog';
import { TagAssignmentField } from '../../storybible/tags';
import { classes } from '../../ui';
import { getChapterWord } from '../tree/chapterWord';
import { BookHeaderDescriptionField } from './BookHeaderDescriptionField';
import { BookHeaderKindField } from './BookHeaderKindField';
import { HeaderLine } from './HeaderLine';
import styles from './header.module.css';
import type { BookProperties } from './ProjectPage';
import { queueSave } from './saveQueue';

/** The head of a book's page, with inline editing of its title, subtitle, kind and description. */
export function BookHeader({
  book,
  documents,
  terms,
  onDocumentsChanged,
  children,
}: Pick<BookProperties, 'book' | 'documents' | 'terms' | 'onDocumentsChanged'> & {
  /** Buttons for the whole book, such as "Export". */
  children?: ReactNode;
}) {
  const t = useTranslation();
  const [isChoosingCover, setIsChoosingCover] = useState(false);

  async function save(change: (newest: DocumentRecord) => Omit<DocumentSaveInput, 'id' | 'wordCount'>) {
    const { document } = await queueSave(book, (newest) =>
      window.lorewick.documents.saveDocument({
        id: newest.id,
        wordCount: newest.wordCount,
        ...change(newest),
      }),
    );
    onDocumentsChanged([document]);
  }
  async function saveKind(manuscriptKind: NonNullable<DocumentRecord['manuscriptKind']>) {
    const { document } = await queueSave(book, ({ id }) =>
      window.lorewick.documents.setManuscriptKind({ manuscriptId: id, manuscriptKind }),
    );
    onDocumentsChanged([document]);
  }
  async function saveCover(coverImagePath: string) {
    const { documents: changed } = await window.lorewick.documents.setManuscriptCover({
      manuscriptId: book.id,
      coverImagePath,
    });
    onDocumentsChanged(changed);
  }

  return (
    <header className={styles.header}>
      <BookCover
        size="lg"
        title={book.title}
        coverImagePath={book.coverImagePath}
        onChooseCover={() => setIsChoosingCover(true)}
      />
      <div className={styles.fields}>
        <p className={classes('caps', styles.eyebrow)}>
          <Folder />
          {terms.manuscript}
        </p>
        <HeaderLine
          isRequired
          label={t('book.projectPage.editTitle')}
          value={book.title}
          className={styles.title}
          onSave={(title) => save(({ content, subtitle }) => ({ title, content, subtitle }))}
        >
          <h1>{book.title}</h1>
        </HeaderLine>
        <TagAssignmentField
          owner={{ projectId: book.projectId, entityType: 'document', entityId: book.id }}
        />
        <HeaderLine
          label={t('book.projectPage.editSubtitle')}
          placeholder={t('book.projectPage.subtitlePlaceholder')}
          value={book.subtitle ?? ''}
          className={styles.subtitle}
          onSave={(subtitle) =>
            save(({ title, content, manuscriptKind }) => ({
              title,
              content,
              manuscriptKind,
              subtitle: subtitle || null,
            }))
          }
        >
          {book.subtitle?.trim() ? (
            <p>{book.subtitle}</p>
          ) : (
            <p className={styles.empty}>{t('book.projectPage.subtitleEmpty')}</p>
          )}
        </HeaderLine>
        <div className={styles.facts}>
          <BookHeaderKindField book={book} onSave={saveKind} />
          <WordSummary bookId={book.id} documents={documents} terms={terms} />
        </div>
        <BookHeaderDescriptionField
          content={book.content}
          onSave={(content) => save(({ title, subtitle }) => ({ title, subtitle, content }))}
        />
        {children}
      </div>
      <BookCoverMediaDialog
        projectId={book.projectId}
        open={isChoosingCover}
        coverImagePath={book.coverImagePath}
        onClose={() => setIsChoosingCover(false)}
        onChoose={saveCover}
      />
    </header>
  );
}

function WordSummary({
  bookId,
  documents,
  terms,
}: { bookId: string } & Pick<BookProperties, 'documents' | 'terms'>) {
  const t = useTranslation();
  const chapters = useMemo(() => flattenBookChapters(bookId, documents), [bookId, documents]);
  return (
    <p className="meta number">
      {t('book.projectPage.wordSummary', {
        chapters: `${chapters.length} ${getChapterWord(chapters.length, terms)}`,
        words: sumWords(chapters).toLocaleString(getDateLocale()),
      })}
    </p>
  );
}
