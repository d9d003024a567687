import type { DocumentRecord } from '../../../shared/records';
import { authorJourney } from './authorJourney';
import { registerPendingSaves } from './pageHooks';
import { type SaveFailure, SaveSession, type TextEditor } from './saveSession';

/** Whoever shows the editor hears of its saves, also of those that end after the editor has gone. */
export interface SaveListeners {
  onSaved(document: DocumentRecord): void;
  onFailed(failure: SaveFailure): void;
}

const sessions = new Map<string, WorkspaceSession>();

/** One for each workspace: text that could not be saved is still there when its document is opened again. */
export function workspaceSession(workspaceKey: string): WorkspaceSession {
  const session = sessions.get(workspaceKey) ?? new WorkspaceSession(workspaceKey);
  sessions.set(workspaceKey, session);
  return session;
}

class WorkspaceSession {
  readonly saving: SaveSession;
  private listeners: SaveListeners | null = null;
  private leaveRegistry: (() => void) | null = null;

  constructor(workspaceKey: string) {
    this.saving = new SaveSession({
      save: async (input) => {
        if (!this.saving.hasEditor) await requireOpenWorkspace(workspaceKey);
        return window.lorewick.documents.saveDocument(input);
      },
      startTimer(work, delayMs) {
        const timer = setTimeout(work, delayMs);
        return () => clearTimeout(timer);
      },
      onSaved: (document, wordCount) => {
        // First, while the list still holds the count before.
        authorJourney.notifyDocumentWordsSaved?.(document.id, wordCount);
        this.listeners?.onSaved(document);
        this.leaveWhenSaved();
      },
      onFailed: (failure) => this.listeners?.onFailed(failure),
    });
  }

  open(editor: TextEditor, listeners: SaveListeners): void {
    this.listeners = listeners;
    this.saving.attach(editor);
    this.leaveRegistry ??= registerPendingSaves({
      flush: () => this.saving.flush(),
      hasPendingSave: () => this.saving.hasPendingSave(),
      html: () => this.saving.html(),
      prepareDelete: (id) => this.saving.prepareDelete(id),
    });
  }

  async close(): Promise<void> {
    await this.saving.close();
    this.leaveWhenSaved();
  }

  private leaveWhenSaved(): void {
    if (this.saving.hasEditor || this.saving.hasPendingSave()) return;
    this.leaveRegistry?.();
    this.leaveRegistry = null;
  }
}

/** Another workspace may hold a copy of the document, which a late save would overwrite. */
async function requireOpenWorkspace(databasePath: string): Promise<void> {
  const { activePath } = await window.lorewick.workspace.listDirectories();
  if (!databasePath.startsWith(activePath) || !/^[\\/][^\\/]+$/.test(databasePath.slice(activePath.length)))
    throw new Error('The workspace of this document is not open.');
}
