import type { Editor } from '@tiptap/core';
import type { ReactNode } from 'react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { StatusCallout } from '../../ui';
import type { SaveSession } from '../saving/saveSession';
import { EditorMetaBar } from './EditorMetaBar';
import type { EditorPanelProperties } from './EditorPanel';
import styles from './EditorPanel.module.css';
import { FocusButton } from './FocusButton';
import { HeadField } from './HeadField';
import { useOpenDocument } from './useSaveSession';

interface EditorHeadProperties {
  panel: EditorPanelProperties;
  document: DocumentRecord;
  saving: SaveSession;
  editor: Editor;
  tool: (name: 'NoteLinks' | 'Details') => ReactNode;
  isFocused: boolean;
  toggleFocus: () => void;
}

/** The document's title, fields and meta bar, above its text. In focus mode, only the title and the word count. */
export function EditorHead({
  panel,
  document,
  saving,
  editor,
  tool,
  isFocused,
  toggleFocus,
}: EditorHeadProperties) {
  const t = useTranslation();
  const { type } = document;
  // The project's name isn't shown in books, where a button above the title has the book's name, or in newsletters.
  const isInBook = resolveManuscriptId(document, panel.documents) !== null;
  const projectName = type !== 'note' && !isInBook && panel.hasOtherProjects && panel.project?.name;
  return (
    <header className={styles.head}>
      {panel.workspaceError && <StatusCallout variant="error">{panel.workspaceError}</StatusCallout>}
      {!isFocused && projectName && <p className="meta">{projectName}</p>}
      {!isFocused && type === 'note' && tool('NoteLinks')}
      <div className={styles.title}>
        <h1>
          <HeadField
            saving={saving}
            name="title"
            label={t('editor.panel.title.ariaLabel')}
            placeholder={t('editor.panel.title.placeholder')}
            // Not `commands.focus`: it waits for an animation frame, and the next key would still go into the title.
            onEnter={() => editor.view.focus()}
          />
        </h1>
        <FocusButton isOn={isFocused} onToggle={toggleFocus} />
      </div>
      {!isFocused && type === 'article' && (
        <HeadField
          saving={saving}
          name="subtitle"
          label={t('pages.manuscripts.createBook.subtitle')}
          placeholder={t('pages.manuscripts.createBook.subtitlePlaceholder')}
          className={styles.subtitle}
        />
      )}
      {isFocused ? (
        <WordLine saving={saving} />
      ) : (
        <EditorMetaBar
          saving={saving}
          document={document}
          documents={panel.documents}
          terms={panel.terms}
          onOpenChapter={panel.onOpenChapter}
        >
          {tool('Details')}
        </EditorMetaBar>
      )}
      {!isFocused && type === 'research' && (
        <HeadField
          saving={saving}
          name="sourceUrl"
          label={t('editor.panel.sourceUrl.ariaLabel')}
          placeholder={t('editor.panel.sourceUrl.placeholder')}
          className={styles.source}
        />
      )}
    </header>
  );
}

function WordLine({ saving }: { saving: SaveSession }) {
  const t = useTranslation();
  const words = useOpenDocument(saving, ({ wordCount }) => wordCount) ?? 0;
  return (
    <p className={styles.meta}>{t('editor.panel.words', { count: words.toLocaleString(getDateLocale()) })}</p>
  );
}
