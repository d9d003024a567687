import { EditorContent } from '@tiptap/react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Terminology } from '../../../shared/records';
import { type Translator, useTranslation } from '../../i18n';
import type { EditorPanelProperties } from '../../shell/pages/pageProperties';
import { useStore } from '../../shell/session/observable';
import { classes, StatusCallout } from '../../ui';
import { useDocumentField, useOpenDocument, useSaveSession } from '../saving/useSaveSession';
import { commentDocumentTypes, entityMentionDocumentTypes } from '../schema/documentExtensions';
import {
  EDITOR_FULL_WIDTH_CHANGED_EVENT,
  getParagraphStyleClassName,
  readEditorFullWidth,
} from '../viewPreferences';
import { EditorMetaBar } from './EditorMetaBar';
import styles from './EditorPanel.module.css';
import { EmptyEditor } from './EmptyEditor';
import { HeadField } from './HeadField';
import { tools } from './tools';

/** The page on which the author writes. It only arranges: saving, text and each control have files of their own. */
export function EditorPanel(panel: EditorPanelProperties) {
  const { document, project, terms, workspaceError } = panel;
  const t = useTranslation();
  const { saving, text } = useSaveSession({ ...panel, placeholder: placeholderFor(terms, t) });
  const editor = useStore(text.store, (state) => state.editor);
  const shownId = useOpenDocument(saving, ({ id }) => id);
  const paragraphStyle = useDocumentField(saving, 'paragraphStyle');
  const isFullWidth = useFullWidth();
  const page = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (shownId) page.current?.closest('main')?.scrollTo(0, 0);
  }, [shownId]);

  if (!document) return <EmptyEditor terms={terms} onSectionChange={panel.onSectionChange} />;
  // Until the session has taken the document up, which is before anything is painted.
  if (!editor || shownId !== document.id) return null;
  const { type, sourcePath } = document;
  const tool = (name: keyof typeof tools, isOffered = true) => {
    const Tool = tools[name];
    return isOffered && Tool && <Tool {...{ editor, text, saving, document, panel }} />;
  };
  return (
    <div
      ref={page}
      className={classes('editor-column', getParagraphStyleClassName(paragraphStyle), styles.page)}
      data-full-width={isFullWidth || undefined}
    >
      <header className={styles.head}>
        {workspaceError && <StatusCallout variant="error">{workspaceError}</StatusCallout>}
        {type !== 'note' && project?.name && <p className="meta">{project.name}</p>}
        {tool('NoteLinks', type === 'note')}
        <div className={styles.title}>
          <HeadField
            saving={saving}
            name="title"
            label={t('editor.panel.title.ariaLabel')}
            placeholder={t('editor.panel.title.placeholder')}
            onEnter={() => editor.commands.focus()}
          />
          {/* The button for focus mode. */}
        </div>
        {type === 'article' && (
          <HeadField
            saving={saving}
            name="subtitle"
            label={t('pages.manuscripts.createBook.subtitle')}
            placeholder={t('pages.manuscripts.createBook.subtitlePlaceholder')}
            className={styles.subtitle}
          />
        )}
        <EditorMetaBar
          saving={saving}
          document={document}
          documents={panel.documents}
          terms={terms}
          onOpenChapter={panel.onOpenChapter}
        >
          {tool('Details')}
        </EditorMetaBar>
        {type === 'research' && (
          <HeadField
            saving={saving}
            name="sourceUrl"
            label={t('editor.panel.sourceUrl.ariaLabel')}
            placeholder={t('editor.panel.sourceUrl.placeholder')}
            className={styles.source}
          />
        )}
      </header>
      {tool('Comments', commentDocumentTypes.has(type))}
      {sourcePath && (
        <p className="meta">
          {t('editor.panel.importedFrom')} {sourcePath}
        </p>
      )}
      <EditorContent key={editor.instanceId} editor={editor} />
      {tool('Mentions', panel.entityLinksEnabled && entityMentionDocumentTypes.has(type))}
      {tool('Tags', type === 'research')}
      {tool('NoteMetadata', type === 'note')}
      {tool('Links', panel.entityLinksEnabled && project !== null)}
    </div>
  );
}

const placeholderFor = ({ chapter }: Terminology, t: Translator): string =>
  t('editor.panel.placeholder', { chapter: chapter.toLocaleLowerCase() });

/** The settings change it while the editor is open. */
function useFullWidth(): boolean {
  const [isFullWidth, setIsFullWidth] = useState(readEditorFullWidth);
  useEffect(() => {
    const read = () => setIsFullWidth(readEditorFullWidth());
    window.addEventListener(EDITOR_FULL_WIDTH_CHANGED_EVENT, read);
    return () => window.removeEventListener(EDITOR_FULL_WIDTH_CHANGED_EVENT, read);
  }, []);
  return isFullWidth;
}
