import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import { getTranslator, unlessEnglish } from '../../i18n';
import { enterUnsavedWork } from '../../session/unsavedWork';
import { authorJourney } from './authorJourney';
import {
  EDITOR_AUTOSAVE_DELAY_MS,
  type SaveFailure,
  SaveSession,
  type TextEditor,
  type UnsavedDraft,
} from './saveSession';

/** Notes are also written beside a chapter. */
const AUTOSAVE_DELAYS_MS = { page: EDITOR_AUTOSAVE_DELAY_MS, rail: 800 };
type WritingPlace = keyof typeof AUTOSAVE_DELAYS_MS;

/** Whoever shows the editor hears of its saves, also of those that end after the editor has gone. */
interface SaveListeners {
  onSaved(document: DocumentRecord): void;
  onFailed(failure: SaveFailure): void;
  onSaving?(documentId: string): void;
  /** Everything unsaved has been tried. */
  onSettled?(): void;
}

const sessions = { page: new Map<string, WorkspaceSession>(), rail: new Map<string, WorkspaceSession>() };

/**
 * One for each workspace and place: text that could not be saved is still there when its document is opened again,
 * wherever that is.
 */
export function workspaceSession(databasePath: string, place: WritingPlace = 'page'): WorkspaceSession {
  const session = sessions[place].get(databasePath) ?? new WorkspaceSession(databasePath, place);
  sessions[place].set(databasePath, session);
  return session;
}

/** Reaches the texts that could not be saved yet, of documents that are not open. */
export function changeUnsavedTexts(databasePath: string, change: (html: string) => string): void {
  for (const place of Object.values(sessions)) place.get(databasePath)?.saving.changeDrafts(change);
}

class WorkspaceSession {
  readonly saving: SaveSession;
  private listeners: SaveListeners | null = null;
  private leaveList: (() => void) | null = null;

  constructor(
    databasePath: string,
    private readonly place: WritingPlace,
  ) {
    const ports = {
      save: async (input: DocumentSaveInput) => {
        this.listeners?.onSaving?.(input.id);
        if (!this.saving.hasEditor) await requireOpenWorkspace(databasePath);
        const untitled = unlessEnglish(getTranslator()('editor.panel.title.placeholder'));
        return window.lorewick.documents.saveDocument({
          ...input,
          title: input.title?.trim() || untitled || '',
        });
      },
      startTimer(work: () => void, delayMs: number) {
        const timer = setTimeout(work, delayMs);
        return () => clearTimeout(timer);
      },
      onSaved: (document: DocumentRecord, wordCount: number) => {
        // First, while the list still holds the count before.
        if (place === 'page') authorJourney.notifyDocumentWordsSaved?.(document.id, wordCount, databasePath);
        this.listeners?.onSaved(document);
        this.leaveWhenSaved();
      },
      onFailed: (failure: SaveFailure) => this.listeners?.onFailed(failure),
      onSettled: () => this.listeners?.onSettled?.(),
      takeDraft: (id: string) => sessions[place === 'page' ? 'rail' : 'page'].get(databasePath)?.handOver(id),
    };
    this.saving = new SaveSession(ports, AUTOSAVE_DELAYS_MS[place]);
  }

  open(editor: TextEditor, listeners: SaveListeners): void {
    this.listeners = listeners;
    this.saving.attach(editor);
    this.leaveList ??= enterUnsavedWork({
      hasOwnPace: true,
      isUnsaved: () => this.saving.hasPendingSave(),
      texts: () => this.saving.unsavedTexts(),
      autosave: () => this.saving.flush(),
      saveAtOnce: () => this.saving.saveAtOnce(),
      // The text being written is the one on the page.
      html: () => (this.place === 'page' ? this.saving.html() : null),
      prepareDelete: (id) => this.saving.prepareDelete(id),
    });
  }

  async close(): Promise<void> {
    await this.saving.close();
    this.leaveWhenSaved();
  }

  private handOver(documentId: string): UnsavedDraft | undefined {
    const draft = this.saving.handOver(documentId);
    this.leaveWhenSaved();
    return draft;
  }

  private leaveWhenSaved(): void {
    if (this.saving.hasEditor || this.saving.hasPendingSave()) return;
    this.leaveList?.();
    this.leaveList = null;
  }
}

/** Another workspace may hold a copy of the document, which a late save would overwrite. */
async function requireOpenWorkspace(databasePath: string): Promise<void> {
  const { activePath } = await window.lorewick.workspace.listDirectories();
  if (!databasePath.startsWith(activePath) || !/^[\\/][^\\/]+$/.test(databasePath.slice(activePath.length)))
    throw new Error('The workspace of this document is not open.');
}
