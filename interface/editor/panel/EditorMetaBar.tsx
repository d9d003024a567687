import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { IconButton, tooltip, usePagerFocus } from '../../ui';
import type { SaveSession } from '../saving/saveSession';
import styles from './EditorPanel.module.css';
import { getBookEditorSiblings } from './editorSiblings';
import { useOpenDocument } from './useSaveSession';

interface EditorMetaBarProperties {
  saving: SaveSession;
  document: DocumentRecord;
  documents: DocumentRecord[];
  terms: Terminology;
  onOpenChapter(chapterId: string): void;
  /** Shown at the right end of the bar. */
  children?: ReactNode;
}

/** The chapter's number with buttons to the previous and next chapter, and the word count. */
export function EditorMetaBar({ saving, children, ...chapters }: EditorMetaBarProperties) {
  return (
    <div className={styles.meta}>
      {chapters.document.type === 'chapter' && <ChapterNavigation {...chapters} />}
      <WordCount saving={saving} />
      <span className={styles.end}>{children}</span>
    </div>
  );
}

function ChapterNavigation({
  document,
  documents,
  terms,
  onOpenChapter,
}: Omit<EditorMetaBarProperties, 'saving' | 'children'>) {
  const t = useTranslation();
  const chapters = useMemo(() => getBookEditorSiblings(document, documents), [document, documents]);
  const index = chapters.findIndex(({ id }) => id === document.id);
  const isInPart = documents.some(({ id, type }) => id === document.parentId && type === 'part');
  const arrows = usePagerFocus<HTMLElement>(index);
  if (chapters.length < 2) return null;
  const chapter = terms.chapter.toLocaleLowerCase();
  const step = (direction: 'previous' | 'next', target: DocumentRecord | undefined) => (
    <IconButton
      size="small"
      icon={direction === 'previous' ? ChevronLeft : ChevronRight}
      label={t(`editor.panel.chapterNav.${direction}`, { chapter })}
      disabled={!target}
      onClick={() => target && onOpenChapter(target.id)}
    />
  );
  return (
    <nav ref={arrows} className={styles.chapters}>
      {step('previous', chapters[index - 1])}
      <span {...(isInPart && tooltip(t('editor.panel.chapterNav.inPart')))}>
        {index + 1}/{chapters.length}
      </span>
      {step('next', index < 0 ? undefined : chapters[index + 1])}
    </nav>
  );
}

/** A component of its own, so that typing re-renders only the word count. */
function WordCount({ saving }: { saving: SaveSession }) {
  const t = useTranslation();
  const words = useOpenDocument(saving, ({ wordCount }) => wordCount) ?? 0;
  const atOpening = useOpenDocument(saving, ({ wordCountAtOpening }) => wordCountAtOpening) ?? 0;
  return (
    <>
      <span>{t('editor.panel.wordsShort', { count: words.toLocaleString(getDateLocale()) })}</span>
      {words > atOpening && (
        <span>
          {t('editor.panel.sessionWords', { count: (words - atOpening).toLocaleString(getDateLocale()) })}
        </span>
      )}
    </>
  );
}
