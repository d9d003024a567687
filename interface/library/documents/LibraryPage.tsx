/*
 * Shows a project's documents as cards in titled sections and takes in new files by button or by
 * drop. The documents pass through groupDocuments, and each resulting section is drawn with its
 * own expanded state, so opening one leaves the others short. Selection and import belong to the
 * parent: a click on a card hands up the document's id, and both ways to import end in the same
 * onImportDocuments callback, without arguments from the button and with file paths after a drop.
 * Progress comes back as a property and keeps the button busy until it is null again.
 */
import { BookOpenText, FileInput, FileText, Library, type LucideIcon, Telescope, Upload } from 'lucide-react';
import { type DragEvent, useMemo, useState } from 'react';
import { sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord, ImportProgress, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { Button, CardButton, classes, PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { useToast } from '../../ui/toasts';
import { excerpt } from '../excerpt';
import {
  type DocumentSection,
  type DocumentSectionId,
  getDocumentMeta,
  groupDocuments,
} from './documentSections';
import styles from './LibraryPage.module.css';

interface LibraryPageProperties extends Gets<'onImportDocuments' | 'onSelectDocument'> {
  documents: DocumentRecord[];
  terms: Terminology;
  selectedDocumentId: string | null;
  /**
   * Anything but null makes the import button busy. A total of 0 keeps the plain label instead of
   * a count.
   */
  importProgress: ImportProgress | null;
}

/** The number of cards before "View more": three rows of the widest grid. */
const INITIAL_VISIBLE = 12;
const IMPORT_EXTENSIONS = '.md, .txt, .docx, .pdf';
/**
 * Has to name the same extensions as IMPORT_EXTENSIONS, which is merely the text shown to the
 * user. The match ignores case and is tied to the end of the path: "Notes.MD" passes,
 * "notes.md.png" doesn't.
 */
const IMPORTED_FILE = /\.(md|txt|docx|pdf)$/i;

/** Lists the project's chapters, posts, research and imported documents, and imports files. */
export function LibraryPage({
  documents,
  terms,
  selectedDocumentId,
  importProgress,
  onImportDocuments,
  onSelectDocument,
}: LibraryPageProperties) {
  const t = useTranslation();
  const sections = useMemo(() => groupDocuments(documents, terms, t), [documents, terms, t]);
  // An imported chapter stands in two sections, as the same object in both, so the Set keeps it
  // once. Without this, a single imported chapter of 1,234 words would be summed up as 2 documents
  // with 2,468 words.
  const listed = useMemo(() => [...new Set(sections.flatMap((section) => section.documents))], [sections]);
  const { isDragging, target } = useFileDrop(onImportDocuments);
  // groupDocuments puts the imported section first and drops it when it is empty, so the first
  // entry is enough to tell. The result decides between the large drop panel and the short hint at
  // the foot of the page.
  const hasImported = sections[0]?.id === 'imported';
  return (
    <div {...target} data-dragging={isDragging || undefined} className={classes(page.content, styles.page)}>
      <PageHead
        icon={Library}
        eyebrow={t('pages.library.title')}
        title={t('pages.library.allDocuments')}
        line={t('pages.library.summary', {
          documents: listed.length.toLocaleString(getDateLocale()),
          words: sumWords(listed).toLocaleString(getDateLocale()),
        })}
      >
        <Button
          tone="accent"
          icon={Upload}
          busy={importProgress !== null}
          onClick={() => void onImportDocuments()}
        >
          {importProgress?.total ? t('common.importProgress', { ...importProgress }) : t('common.import')}
        </Button>
      </PageHead>
      {!hasImported && (
        <section className={styles.drop}>
          <Upload />
          <div>
            <h2>{t(isDragging ? 'pages.library.dropToImport' : 'pages.library.importReference')}</h2>
            <p>{t('pages.library.dragHint', { extensions: IMPORT_EXTENSIONS })}</p>
          </div>
        </section>
      )}
      {sections.map((section) => (
        <DocumentGridSection
          key={section.id}
          section={section}
          selectedDocumentId={selectedDocumentId}
          onSelectDocument={onSelectDocument}
        />
      ))}
      {sections.length === 0 && <p className={styles.none}>{t('pages.library.noDocuments')}</p>}
      {hasImported && (
        <p className={classes('meta', styles.hint)}>
          {t('pages.library.footerHint', { extensions: IMPORT_EXTENSIONS })}
        </p>
      )}
    </div>
  );
}

/** Imports files that are dropped anywhere on the page. Spread `target` on its outermost element. */
function useFileDrop(onImport: LibraryPageProperties['onImportDocuments']) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [isDragging, setIsDragging] = useState(false);
  // A browser allows a drop only where dragover is cancelled, and may open the dropped file itself
  // if the drop isn't cancelled too.
  const take = (event: DragEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const onDragOver = (event: DragEvent) => {
    take(event);
    // Dragged text has no type 'Files', so the page isn't marked as a target for it.
    setIsDragging(event.dataTransfer.types.includes('Files'));
  };
  return {
    isDragging,
    target: {
      onDragEnter: onDragOver,
      onDragOver,
      onDragLeave(event: DragEvent) {
        take(event);
        // dragleave also bubbles up when the pointer moves between elements within the page.
        // relatedTarget is the element being entered, so the state ends only if that lies outside.
        // It can be null when the pointer leaves the window; contains(null) is false, which ends
        // the state as well.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsDragging(false);
      },
      onDrop(event: DragEvent) {
        take(event);
        setIsDragging(false);
        // Copied while the event is handled, because the browser no longer gives access to the
        // files afterwards.
        const files = [...event.dataTransfer.files];
        if (files.length === 0) return;
        const findPaths = async () => {
          const paths = await Promise.all(files.map((file) => globalThis.lorewickFilePath(file)));
          // Null paths and other file types are left out without a message as long as one file
          // remains: of Notes.MD, draft.txt and photo.png, the first two are imported.
          const kept = paths.filter((path) => path !== null && IMPORTED_FILE.test(path)) as string[];
          if (kept.length > 0) await onImport(kept);
          else showToast(t('common.importNoSupportedFiles'), 'error');
        };
        // Covers a failed path lookup as well as a rejected import, since onImport is awaited
        // inside findPaths.
        findPaths().catch(() => showToast(t('common.importFailed'), 'error'));
      },
    },
  };
}

/**
 * Typed as a Record, so a new section id doesn't compile until it has an icon.
 */
const ICONS: Record<DocumentSectionId, LucideIcon> = {
  imported: FileInput,
  chapters: BookOpenText,
  posts: FileText,
  research: Telescope,
};

function DocumentGridSection({
  section,
  selectedDocumentId,
  onSelectDocument,
}: { section: DocumentSection } & Pick<LibraryPageProperties, 'selectedDocumentId' | 'onSelectDocument'>) {
  const t = useTranslation();
  const { id, title, description, documents } = section;
  const [isExpanded, setIsExpanded] = useState(false);
  // A document that was just imported is selected. It is always shown, even if it isn't among the first.
  const isFirst = (document: DocumentRecord, at: number) =>
    at < INITIAL_VISIBLE || (id === 'imported' && document.id === selectedDocumentId);
  // The filter keeps the order of the list, so a selected import beyond the limit becomes the last
  // card. With 20 imports and the one at index 18 selected, 13 are shown and 7 are hidden.
  const first = documents.filter(isFirst);
  // Counted against the short list, not against what is on screen. It therefore stays above 0
  // while the section is expanded, and the button remains for showing less.
  const hidden = documents.length - first.length;
  return (
    <section aria-labelledby={`library-${id}`} className={styles.section}>
      <h2 id={`library-${id}`}>{title}</h2>
      <p>{description}</p>
      <div className={styles.grid}>
        {(isExpanded ? documents : first).map((document) => (
          <DocumentCard
            key={document.id}
            document={document}
            section={id}
            isSelected={document.id === selectedDocumentId}
            onSelect={() => onSelectDocument(document.id)}
          />
        ))}
      </div>
      {hidden > 0 && (
        <Button tone="plain" aria-expanded={isExpanded} onClick={() => setIsExpanded(!isExpanded)}>
          {isExpanded
            ? t('pages.library.showLess')
            : t('pages.library.viewMore', { count: hidden.toLocaleString(getDateLocale()) })}
        </Button>
      )}
    </section>
  );
}

function DocumentCard({
  document,
  section,
  isSelected,
  onSelect,
}: {
  document: DocumentRecord;
  /**
   * The section that the card stands in, which can't be told from the document: an imported
   * chapter has an excerpt in one section and none in the other.
   */
  section: DocumentSectionId;
  isSelected: boolean;
  onSelect(): void;
}) {
  const t = useTranslation();
  const Icon = ICONS[section];
  const isImported = section === 'imported';
  return (
    <CardButton
      aria-pressed={isSelected}
      onClick={onSelect}
      className={classes(styles.card, isImported && styles.imported)}
    >
      <Icon />
      <h3>{document.title}</h3>
      <p className="meta number">{getDocumentMeta(document, section, t)}</p>
      {isImported && <p className={styles.excerpt}>{excerpt(document.content)}</p>}
    </CardButton>
  );
}
