import { useEffect, useLayoutEffect, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { type Translator, useTranslation } from '../../i18n';
import { useStore } from '../../shell/session/observable';
import { useToast } from '../../shell/toasts';
import { DocumentEditor } from '../panel/documentEditor';
import { authorJourney } from './authorJourney';
import type { OpenDocument, SaveSession } from './saveSession';
import type { DocumentFields } from './saveSnapshot';
import { workspaceSession } from './workspaceSession';
import { countWritingMinutes } from './writingMinutes';

interface SaveSessionProperties {
  /** The workspace. It never changes for a panel: another one gets panels of its own. */
  databasePath: string | null;
  document: DocumentRecord | null;
  /** What an empty document shows. */
  placeholder: string;
  entityLinksEnabled: boolean;
  onLinkNavigate(entityType: string, entityId: string): void;
  onDocumentSaved(document: DocumentRecord): void;
  onEditorContentChange(plainText: string, wordCount: number, html?: string): void;
}

type Panel = SaveSessionProperties & { t: Translator; showToast: ReturnType<typeof useToast>['showToast'] };

interface PageEditor {
  session: ReturnType<typeof workspaceSession>;
  text: DocumentEditor;
  /** The newest properties of the panel that shows it. */
  panel: { current: Panel };
}

/** It outlives its panel: after a look at another page, what was done before can still be undone. */
let kept: PageEditor | null = null;

function editorOf(workspaceKey: string, latest: Panel): PageEditor {
  const session = workspaceSession(workspaceKey);
  if (kept?.session === session) return kept;
  const panel = { current: latest };
  const text = new DocumentEditor({
    placeholder: () => panel.current.placeholder,
    openEntity: () => (panel.current.entityLinksEnabled ? panel.current.onLinkNavigate : null),
    onLinkFailed: () => panel.current.showToast(panel.current.t('editor.toolbar.link.openFailed'), 'error'),
    onLoaded: (loaded) =>
      panel.current.onEditorContentChange(loaded.plainText(), loaded.countWords(), loaded.html()),
    onChanged(changed) {
      session.saving.edited();
      panel.current.onEditorContentChange(changed.plainText(), changed.countWords());
    },
  });
  return { session, text, panel };
}

/** The editor of another workspace goes once its panel has saved what it held. */
function keepEditor(editor: PageEditor): void {
  if (kept !== editor) kept?.text.destroy();
  kept = editor;
}

/** Connects a panel with its workspace's save session, and the session with the page. */
export function useSaveSession(properties: SaveSessionProperties): {
  saving: SaveSession;
  text: DocumentEditor;
} {
  const { databasePath, document } = properties;
  const t = useTranslation();
  const { showToast } = useToast();
  const latest = { ...properties, t, showToast };
  const [editor] = useState(() => editorOf(databasePath ?? '', latest));
  const { session, text, panel } = editor;
  panel.current = latest;
  const { saving } = session;

  useLayoutEffect(() => {
    keepEditor(editor);
    session.open(text, {
      onSaved: (saved) => panel.current.onDocumentSaved(saved),
      onFailed: (failure) =>
        showToast(panel.current.t(`editor.panel.toasts.${failure}`), 'error', { dedupeKey: failure }),
    });
    const saveAtOnce = () => session.saving.saveAtOnce();
    const flush = () => void session.saving.flush();
    window.addEventListener('pagehide', saveAtOnce);
    window.addEventListener('beforeunload', flush);
    return () => {
      window.removeEventListener('pagehide', saveAtOnce);
      window.removeEventListener('beforeunload', flush);
      void session.close();
    };
  }, [editor, session, text, panel, showToast]);

  useLayoutEffect(() => saving.show(document), [saving, document]);

  const openId = document?.id;
  useEffect(() => {
    if (!openId || !databasePath) return;
    return countWritingMinutes((minutes) => authorJourney.recordWritingMinutes?.(databasePath, minutes));
  }, [openId, databasePath]);

  return { saving, text };
}

/** Redraws only with what `select` reads; null while no document is open. */
export const useOpenDocument = <Selected>(
  saving: SaveSession,
  select: (document: OpenDocument) => Selected,
): Selected | null => useStore(saving.store, ({ document }) => document && select(document));

export const useDocumentField = <Name extends keyof DocumentFields>(saving: SaveSession, name: Name) =>
  useOpenDocument(saving, ({ fields }) => fields[name]);
