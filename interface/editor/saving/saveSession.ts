import type { DocumentRecord, DocumentSaveInput, DocumentType } from '../../../shared/records';
import { isOutdated } from '../../session/documentList';
import { createStore } from '../../session/observable';
import type { DeletionGuard } from '../../session/pageHooks';
import type { UnsavedText } from '../../session/unsavedWork';
import { EditorDocumentLifecycle } from './lifecycle';
import {
  type DocumentFields,
  type EditorSaveSnapshot,
  editorSaveSnapshotsEqual,
  readSnapshot,
  toSaveInput,
} from './saveSnapshot';

export const EDITOR_AUTOSAVE_DELAY_MS = 550;
/** The longest time that the debounce can delay a save, for authors who type without a pause. */
const EDITOR_AUTOSAVE_MAX_DELAY_MS = 10_000;
const SAVE_RETRY_DELAY_MS = 10_000;

/** What a save session needs of its editor. */
export interface TextEditor {
  /** The editor's document, which is immutable: `===` tells whether it has changed. */
  readonly text: object;
  html(): string;
  countWords(): number;
  load(type: DocumentType, html: string): void;
  setEditable(isEditable: boolean): void;
}

export type SaveFailure = 'saveFailed' | 'paragraphStyleFailed';

interface SaveSessionPorts {
  save(input: DocumentSaveInput): Promise<{ document: DocumentRecord }>;
  /** Returns a function that stops the timer. */
  startTimer(callback: () => void, delayMs: number): () => void;
  onSaved(document: DocumentRecord, wordCount: number): void;
  onFailed(failure: SaveFailure): void;
  onSettled?(): void;
  /** Takes over the draft that the window's other editor has of a document which opens in this one. */
  takeDraft?(documentId: string): UnsavedDraft | undefined;
}

export interface OpenDocument {
  id: string;
  type: DocumentType;
  fields: DocumentFields;
  wordCount: number;
  wordCountAtOpening: number;
}

/** The newest state of a document that the host has not yet confirmed as saved. */
export interface UnsavedDraft {
  documentId: string;
  documentType: DocumentType;
  snapshot: EditorSaveSnapshot;
  /** The editor's document that `snapshot` was made from. */
  text: object;
  hasFailed?: boolean;
}

/** The HTML that the host has just saved for a document. */
export interface StoredContent {
  documentId: string;
  content: string;
}

/** The open document as it was last loaded or saved. What differs from it is unsaved. */
interface Stored {
  record: DocumentRecord;
  snapshot: EditorSaveSnapshot;
  /** The editor's document with the saved content, if known. Until it changes, `snapshot` has its HTML. */
  text: object | null;
}

/**
 * Saves the documents of one editor: debounced while the author types, and with retries after a failure. Before the
 * editor loads another document, unsaved changes are captured as a draft, so that a failed save can be retried.
 */
export class SaveSession {
  readonly store = createStore<{ document: OpenDocument | null }>({ document: null });
  /** Whether the last attempt to save has left something unsaved, as on a full disk. */
  isFailing = false;
  private editor: TextEditor | null = null;
  private stored: Stored | null = null;
  private readonly drafts = new Map<string, UnsavedDraft>(); // by document id
  private readonly lifecycle = new EditorDocumentLifecycle();
  private readonly deleted = new Set<string>();
  private readonly storedListeners = new Set<(stored: StoredContent) => void>();
  private stopTimer: (() => void) | null = null;
  private stopMaxDelayTimer: (() => void) | null = null;
  /** The end of the queue in which saves and other exclusive tasks run one after another. */
  private queueEnd: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly ports: SaveSessionPorts,
    private readonly autosaveDelayMs = EDITOR_AUTOSAVE_DELAY_MS,
  ) {}

  get document(): OpenDocument | null {
    return this.store.getState().document;
  }

  attach(editor: TextEditor): void {
    this.editor = editor;
  }

  get hasEditor(): boolean {
    return this.editor !== null;
  }

  /** Detaches the editor before it is destroyed. Its unsaved text is captured first, and retried until it is saved. */
  async close(): Promise<void> {
    this.captureDraft();
    this.store.setState({ document: null });
    this.editor = null;
    await this.flush();
  }

  /** Opens a document in the editor. If it is open already, merges what another view has changed in it. */
  show(record: DocumentRecord | null): void {
    if (record && record.id === this.document?.id) this.mergeChanges(record);
    else {
      this.captureDraft();
      this.store.setState({ document: null });
      if (record) this.load(record);
      if (this.drafts.size > 0) void this.flush();
    }
  }

  /** Has to be called after each change that the author makes to the text. */
  edited(): void {
    if (!this.editor) return;
    const wordCount = this.editor.countWords();
    if (wordCount !== this.document?.wordCount) this.change({ wordCount });
    this.flushAfterTyping();
  }

  setField<Name extends keyof DocumentFields>(name: Name, value: DocumentFields[Name]): void {
    const { document } = this;
    if (!document || document.fields[name] === value) return;
    this.change({ fields: { ...document.fields, [name]: value } });
    this.flushAfterTyping();
  }

  /** Saves without the debounce: for a choice in a menu, and for a text field that has lost the focus. */
  async saveField<Name extends keyof DocumentFields>(name: Name, value: DocumentFields[Name]): Promise<void> {
    this.setField(name, value);
    await this.flush(name === 'paragraphStyle' ? 'paragraphStyleFailed' : 'saveFailed');
  }

  /** Queues a save of all drafts. Resolves after the attempt, also if it failed. */
  flush(failure: SaveFailure = 'saveFailed'): Promise<void> {
    return this.runExclusive(() => this.saveDrafts(failure));
  }

  /** Runs a task in the queue of the saves, so that none of them stores its unfinished state. */
  runExclusive<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = this.queueEnd.then(task);
    this.queueEnd = result.catch(() => {}); // the caller handles the failure, and the queue goes on
    return result;
  }

  /** For `pagehide`, after which no code runs: sends the open document's text before it returns. */
  saveAtOnce(): void {
    this.captureDraft();
    for (const draft of this.drafts.values()) void this.save(draft);
  }

  /** Subscribes to confirmed saves, also of documents that are no longer open. Returns how to unsubscribe. */
  onStored(listener: (stored: StoredContent) => void): () => void {
    this.storedListeners.add(listener);
    return () => void this.storedListeners.delete(listener);
  }

  hasPendingSave(): boolean {
    this.captureDraft();
    return this.drafts.size > 0;
  }

  unsavedTexts(): UnsavedText[] {
    this.captureDraft();
    return [...this.drafts.values()].map(({ documentId: id, snapshot }) => ({
      type: 'document',
      id,
      label: snapshot.title.trim(),
    }));
  }

  isUnsaved(documentId: string): boolean {
    this.captureDraft();
    return this.drafts.has(documentId);
  }

  /** The HTML of a document's unsaved draft, if it has one. */
  unsavedContent = (documentId: string): string | undefined => this.drafts.get(documentId)?.snapshot.content;

  /** Gives a document's draft to the window's other editor, which opens the document: only one of them may save it. */
  handOver(documentId: string): UnsavedDraft | undefined {
    this.captureDraft();
    const draft = this.drafts.get(documentId);
    this.drafts.delete(documentId);
    // If the document is still open here, the draft counts as saved: otherwise it would be captured again.
    if (draft && this.stored && this.document?.id === documentId)
      this.stored = { ...this.stored, snapshot: draft.snapshot, text: draft.text };
    return draft;
  }

  /** Changes the HTML of all drafts. Without this, a deleted image would return with the next save of a draft. */
  changeDrafts(change: (html: string) => string): void {
    for (const [id, draft] of this.drafts) {
      const { snapshot } = draft;
      const content = change(snapshot.content);
      if (content !== snapshot.content)
        this.drafts.set(id, { ...draft, snapshot: { ...snapshot, content }, text: {} });
    }
  }

  html(): string | null {
    return (this.document && this.editor?.html()) ?? null;
  }

  /** Blocks the saves of a document that is being deleted. A rollback allows them again. */
  async prepareDelete(id: string): Promise<DeletionGuard> {
    const isOpen = () => this.document?.id === id;
    this.captureDraft();
    const draft = this.drafts.get(id);
    this.drafts.delete(id);
    if (isOpen()) this.editor?.setEditable(false);
    await this.lifecycle.pause(id);
    return {
      commit: () => {
        this.deleted.add(id);
        if (isOpen()) this.store.setState({ document: null });
      },
      rollback: () => {
        this.lifecycle.resume(id);
        if (draft) this.drafts.set(id, draft);
        if (isOpen()) this.editor?.setEditable(true);
        this.flushSoon(this.autosaveDelayMs);
      },
    };
  }

  private load(record: DocumentRecord): void {
    const { editor, lifecycle } = this;
    if (!editor) return;
    // A deleted document that opens again has been restored.
    if (this.deleted.delete(record.id)) lifecycle.resume(record.id);
    const snapshot = readSnapshot(record);
    const draft = this.drafts.get(record.id) ?? this.ports.takeDraft?.(record.id);
    if (draft) this.drafts.set(record.id, draft);
    const { content, wordCount: _, ...fields } = draft?.snapshot ?? snapshot;
    editor.load(record.type, content);
    editor.setEditable(lifecycle.isWritable(record.id));
    const wordCount = editor.countWords();
    this.stored = draft
      ? { record, snapshot, text: null }
      : // The editor may write the same text as other HTML. That isn't an unsaved change, so its HTML counts as saved.
        { record, snapshot: { ...snapshot, content: editor.html(), wordCount }, text: editor.text };
    const { id, type } = record;
    this.store.setState({ document: { id, type, fields, wordCount, wordCountAtOpening: wordCount } });
  }

  private mergeChanges(record: DocumentRecord): void {
    const { document, stored } = this;
    if (!document || !stored || isOutdated(record, stored.record)) return;
    // Unsaved text is never replaced: its next save overwrites the text that has arrived.
    if (record.content !== stored.record.content && !this.hasPendingSave()) {
      this.load(record);
      return;
    }
    const { content: _, wordCount: __, ...arrived } = readSnapshot(record);
    const kept = Object.entries(document.fields).filter(
      ([name, value]) => value !== stored.snapshot[name as keyof DocumentFields],
    );
    this.stored = { ...stored, record, snapshot: { ...stored.snapshot, ...arrived } };
    this.change({ fields: { ...arrived, ...Object.fromEntries(kept) } });
  }

  private change(change: Partial<OpenDocument>): void {
    this.store.setState(({ document }) => ({ document: document && { ...document, ...change } }));
  }

  private flushAfterTyping(): void {
    this.flushSoon(this.autosaveDelayMs);
    this.stopMaxDelayTimer ??= this.ports.startTimer(() => void this.flush(), EDITOR_AUTOSAVE_MAX_DELAY_MS);
  }

  private flushSoon(delayMs: number): void {
    this.stopTimer?.();
    this.stopTimer = this.ports.startTimer(() => {
      this.stopTimer = null;
      void this.flush();
    }, delayMs);
  }

  /** Captures the open document's unsaved changes as a draft, unless its draft has them already. */
  private captureDraft(): void {
    const { document, editor, stored } = this;
    if (!document || !editor || !stored || !this.lifecycle.isWritable(document.id)) return;
    const { id, type, fields, wordCount } = document;
    const { text } = editor;
    const content = text === stored.text ? stored.snapshot.content : editor.html();
    const snapshot = { ...fields, content, wordCount };
    const waiting = this.drafts.get(id);
    if (!editorSaveSnapshotsEqual(snapshot, waiting?.snapshot ?? stored.snapshot))
      this.drafts.set(id, { documentId: id, documentType: type, snapshot, text });
    else if (!waiting) this.stored = { ...stored, text };
  }

  private async saveDrafts(failure: SaveFailure): Promise<void> {
    this.stopTimer?.();
    this.stopMaxDelayTimer?.();
    this.stopTimer = null;
    this.stopMaxDelayTimer = null;
    this.captureDraft();
    let hasNewFailure = false;
    for (const draft of [...this.drafts.values()]) {
      if (draft.hasFailed || (await this.save(draft))) continue;
      draft.hasFailed = true;
      hasNewFailure = true;
    }
    if (hasNewFailure) this.ports.onFailed(failure);
    // Retries every draft that has failed, without a second message.
    for (const draft of [...this.drafts.values()]) if (draft.hasFailed) await this.save(draft);
    this.isFailing = this.drafts.size > 0;
    if (this.isFailing && !this.stopTimer) this.flushSoon(SAVE_RETRY_DELAY_MS);
    this.ports.onSettled?.();
  }

  /** Returns false if the save has failed and must be retried. */
  private async save(draft: UnsavedDraft): Promise<boolean> {
    const { documentId: id, documentType, snapshot } = draft;
    if (this.drafts.get(id) !== draft) return true; // the draft was replaced by a newer one, or removed
    const saved = await this.lifecycle
      .save(id, () => this.ports.save(toSaveInput(id, documentType, snapshot)))
      .catch(() => undefined);
    if (!this.lifecycle.isWritable(id)) return true; // the document is being deleted
    if (!saved) return false;
    if (this.drafts.get(id) === draft) this.drafts.delete(id);
    this.confirm(draft, saved.document);
    return true;
  }

  private confirm({ documentId, snapshot, text }: UnsavedDraft, record: DocumentRecord): void {
    const { document } = this;
    if (document?.id === documentId) {
      const { title, subtitle, sourceUrl } = readSnapshot(record);
      this.stored = { record, text, snapshot: { ...snapshot, title, subtitle, sourceUrl } };
      // The host gives a document without a title a name. It is shown, unless the author has typed a title meanwhile.
      const taken = Object.entries({ title, subtitle }).filter(([name, value]) => {
        const field = document.fields[name as 'title' | 'subtitle'];
        return field === snapshot[name as 'title' | 'subtitle'] && field.trim() !== value;
      });
      if (taken.length > 0) this.change({ fields: { ...document.fields, ...Object.fromEntries(taken) } });
    }
    for (const listener of this.storedListeners) listener({ documentId, content: snapshot.content });
    this.ports.onSaved(record, snapshot.wordCount);
  }
}
