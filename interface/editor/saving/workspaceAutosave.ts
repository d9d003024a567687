import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import { getTranslator, unlessEnglish } from '../../i18n';
import { registerAutosave } from '../../session/unsavedWork';
import { authorJourney } from './authorJourney';
import {
  EDITOR_AUTOSAVE_DELAY_MS,
  type SaveFailure,
  SaveSession,
  type TextEditor,
  type UnsavedDraft,
} from './saveSession';

/** The window has two editors: one on the page, and one for notes in the rail beside it. */
const AUTOSAVE_DELAYS_MS = { page: EDITOR_AUTOSAVE_DELAY_MS, rail: 800 };
type EditorPane = keyof typeof AUTOSAVE_DELAYS_MS;

/** The callbacks of the component that shows the editor. Saves that end after it was unmounted call them too. */
interface SaveListeners {
  onSaved(document: DocumentRecord): void;
  onFailed(failure: SaveFailure): void;
  onSaving?(documentId: string): void;
  /** Called after each attempt to save all drafts, whether it succeeded or not. */
  onSettled?(): void;
}

const instances = { page: new Map<string, WorkspaceAutosave>(), rail: new Map<string, WorkspaceAutosave>() };

/** The autosave of a workspace's pane. It outlives the editor, and so do drafts that couldn't be saved. */
export function workspaceAutosave(databasePath: string, pane: EditorPane = 'page'): WorkspaceAutosave {
  const autosave = instances[pane].get(databasePath) ?? new WorkspaceAutosave(databasePath, pane);
  instances[pane].set(databasePath, autosave);
  return autosave;
}

/** Changes the HTML of all drafts that a workspace hasn't saved yet. */
export function changeUnsavedTexts(databasePath: string, change: (html: string) => string): void {
  for (const map of Object.values(instances)) map.get(databasePath)?.saving.changeDrafts(change);
}

class WorkspaceAutosave {
  readonly saving: SaveSession;
  private listeners: SaveListeners | null = null;
  private unregister: (() => void) | null = null;

  constructor(
    databasePath: string,
    private readonly pane: EditorPane,
  ) {
    const ports = {
      save: async (input: DocumentSaveInput) => {
        this.listeners?.onSaving?.(input.id);
        const untitled = unlessEnglish(getTranslator()('editor.panel.title.placeholder'));
        const title = input.title?.trim() || untitled || '';
        // With the path, because another workspace may be open by now, perhaps with a copy of the document.
        return window.lorewick.documents.saveDocument({ ...input, title }, databasePath);
      },
      startTimer(callback: () => void, delayMs: number) {
        const timer = setTimeout(callback, delayMs);
        return () => clearTimeout(timer);
      },
      onSaved: (document: DocumentRecord, wordCount: number) => {
        // Before `onSaved` updates the document list: its old word count is needed to credit the author's new words.
        if (pane === 'page') authorJourney.notifyDocumentWordsSaved?.(document.id, wordCount, databasePath);
        this.listeners?.onSaved(document);
        this.unregisterWhenSaved();
      },
      onFailed: (failure: SaveFailure) => this.listeners?.onFailed(failure),
      onSettled: () => this.listeners?.onSettled?.(),
      takeDraft: (id: string) => instances[pane === 'page' ? 'rail' : 'page'].get(databasePath)?.handOver(id),
    };
    this.saving = new SaveSession(ports, AUTOSAVE_DELAYS_MS[pane]);
  }

  open(editor: TextEditor, listeners: SaveListeners): void {
    this.listeners = listeners;
    this.saving.attach(editor);
    this.unregister ??= registerAutosave({
      hasOwnDebounce: true,
      isUnsaved: () => this.saving.hasPendingSave(),
      texts: () => this.saving.unsavedTexts(),
      autosave: () => this.saving.flush(),
      saveAtOnce: () => this.saving.saveAtOnce(),
      // Callers want the HTML of the document on the page, not that of the note in the rail.
      html: () => (this.pane === 'page' ? this.saving.html() : null),
      prepareDelete: (id) => this.saving.prepareDelete(id),
    });
  }

  async close(): Promise<void> {
    await this.saving.close();
    this.unregisterWhenSaved();
  }

  private handOver(documentId: string): UnsavedDraft | undefined {
    const draft = this.saving.handOver(documentId);
    this.unregisterWhenSaved();
    return draft;
  }

  private unregisterWhenSaved(): void {
    if (this.saving.hasEditor || this.saving.hasPendingSave()) return;
    this.unregister?.();
    this.unregister = null;
  }
}
