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
/** A writer in full flow makes no pause: what was typed is saved at the latest after this time. */
const EDITOR_AUTOSAVE_LATEST_MS = 10_000;
/** What could not be saved is tried again by itself after this time. */
const SAVE_RETRY_DELAY_MS = 10_000;

/** The text as the session knows it. */
export interface TextEditor {
  /** The document as a value: after every change it is another object. */
  readonly text: object;
  html(): string;
  countWords(): number;
  load(type: DocumentType, html: string): void;
  setEditable(isEditable: boolean): void;
}

export type SaveFailure = 'saveFailed' | 'paragraphStyleFailed';

interface SaveSessionPorts {
  save(input: DocumentSaveInput): Promise<{ document: DocumentRecord }>;
  /** Answers how to stop the timer. */
  startTimer(work: () => void, delayMs: number): () => void;
  onSaved(document: DocumentRecord, wordCount: number): void;
  onFailed(failure: SaveFailure): void;
  /** Everything unsaved has been tried. */
  onSettled?(): void;
  /** What another place still has to save of a document that opens here. */
  takeDraft?(documentId: string): UnsavedDraft | undefined;
}

export interface OpenDocument {
  id: string;
  type: DocumentType;
  fields: DocumentFields;
  wordCount: number;
  wordCountAtOpening: number;
}

/** The newest state of a document that the store has not confirmed yet. */
export interface UnsavedDraft {
  documentId: string;
  documentType: DocumentType;
  snapshot: EditorSaveSnapshot;
  /** The editor's document when the draft was taken. */
  text: object;
  hasFailed?: boolean;
}

/** What the store has confirmed for a document. */
export interface StoredContent {
  documentId: string;
  content: string;
}

/** What the store is known to hold for the open document. */
interface Stored {
  record: DocumentRecord;
  snapshot: EditorSaveSnapshot;
  /** The editor's document with this content; null while the editor holds another. */
  text: object | null;
}

/**
 * Everything about the document being written except its text, which the editor owns. Whatever differs from what the
 * store holds becomes a draft before anything else happens to the editor, and stays one until the store confirms it.
 */
export class SaveSession {
  readonly store = createStore<{ document: OpenDocument | null }>({ document: null });
  private editor: TextEditor | null = null;
  private stored: Stored | null = null;
  /** By document id; in the order in which the documents were written. */
  private readonly drafts = new Map<string, UnsavedDraft>();
  private readonly lifecycle = new EditorDocumentLifecycle();
  private readonly deleted = new Set<string>();
  private readonly storeListeners = new Set<(stored: StoredContent) => void>();
  private stopTimer: (() => void) | null = null;
  private stopLatestTimer: (() => void) | null = null;
  private turns: Promise<unknown> = Promise.resolve();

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

  /** The editor goes; what it held is saved without it, and kept until that has succeeded. */
  async close(): Promise<void> {
    this.keepDraft();
    this.store.setState({ document: null });
    this.editor = null;
    await this.flush();
  }

  /** Shows a document, or takes up what another view changed in the one shown. */
  show(record: DocumentRecord | null): void {
    if (record && record.id === this.document?.id) this.takeUpChanges(record);
    else {
      this.keepDraft();
      this.store.setState({ document: null });
      if (record) this.load(record);
      if (this.drafts.size > 0) void this.flush();
    }
  }

  /** The text was changed by the author. */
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

  /** For what the author chooses instead of typing it, and for a field that was left. */
  async saveField<Name extends keyof DocumentFields>(name: Name, value: DocumentFields[Name]): Promise<void> {
    this.setField(name, value);
    await this.flush(name === 'paragraphStyle' ? 'paragraphStyleFailed' : 'saveFailed');
  }

  /** Ends when everything unsaved has been tried, behind all that was asked for before. */
  flush(failure: SaveFailure = 'saveFailed'): Promise<void> {
    return this.inTurn(() => this.saveDrafts(failure));
  }

  /** Runs between two saves, so that none stores a state in the middle of the work. */
  inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.turns.then(work);
    this.turns = turn.catch(() => {}); // a failure is its caller's alone
    return turn;
  }

  /** The page goes: requests leave within this call, because nothing runs after it. */
  saveAtOnce(): void {
    this.keepDraft();
    for (const draft of this.drafts.values()) void this.save(draft);
  }

  /** Hears of every confirmed save, also of a document that was left meanwhile. Answers how to stop. */
  onStored(listener: (stored: StoredContent) => void): () => void {
    this.storeListeners.add(listener);
    return () => void this.storeListeners.delete(listener);
  }

  hasPendingSave(): boolean {
    this.keepDraft();
    return this.drafts.size > 0;
  }

  unsavedTexts(): UnsavedText[] {
    this.keepDraft();
    return [...this.drafts.values()].map(({ documentId: id, snapshot }) => ({
      type: 'document',
      id,
      label: snapshot.title.trim(),
    }));
  }

  isUnsaved(documentId: string): boolean {
    this.keepDraft();
    return this.drafts.has(documentId);
  }

  /** What a document that was left will hold once it is saved. */
  unsavedContent = (documentId: string): string | undefined => this.drafts.get(documentId)?.snapshot.content;

  /** Another place opens the document: from now on what is unsaved of it is saved there, and only there. */
  handOver(documentId: string): UnsavedDraft | undefined {
    this.keepDraft();
    const draft = this.drafts.get(documentId);
    this.drafts.delete(documentId);
    if (draft && this.stored && this.document?.id === documentId)
      this.stored = { ...this.stored, snapshot: draft.snapshot, text: draft.text };
    return draft;
  }

  /** For what is taken out of every text at once, such as a deleted image: no draft may bring it back. */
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

  /** Holds back every save of the document until its deletion is decided. */
  async prepareDelete(id: string): Promise<DeletionGuard> {
    const isOpen = () => this.document?.id === id;
    this.keepDraft();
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
    // A deleted document that is shown again was brought back.
    if (this.deleted.delete(record.id)) lifecycle.resume(record.id);
    const stored = readSnapshot(record);
    const draft = this.drafts.get(record.id) ?? this.ports.takeDraft?.(record.id);
    if (draft) this.drafts.set(record.id, draft);
    const { content, wordCount: _, ...fields } = draft?.snapshot ?? stored;
    editor.load(record.type, content);
    editor.setEditable(lifecycle.isWritable(record.id));
    const wordCount = editor.countWords();
    this.stored = draft
      ? { record, snapshot: stored, text: null }
      : // As the editor writes it: opening a document is no change.
        { record, snapshot: { ...stored, content: editor.html(), wordCount }, text: editor.text };
    const { id, type } = record;
    this.store.setState({ document: { id, type, fields, wordCount, wordCountAtOpening: wordCount } });
  }

  private takeUpChanges(record: DocumentRecord): void {
    const { document, stored } = this;
    if (!document || !stored || isOutdated(record, stored.record)) return;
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
    this.stopLatestTimer ??= this.ports.startTimer(() => void this.flush(), EDITOR_AUTOSAVE_LATEST_MS);
  }

  private flushSoon(delayMs: number): void {
    this.stopTimer?.();
    this.stopTimer = this.ports.startTimer(() => {
      this.stopTimer = null;
      void this.flush();
    }, delayMs);
  }

  /** The open document's newest state becomes a draft, unless the store holds it or it is on its way. */
  private keepDraft(): void {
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
    this.stopLatestTimer?.();
    this.stopTimer = null;
    this.stopLatestTimer = null;
    this.keepDraft();
    let hasNewFailure = false;
    for (const draft of [...this.drafts.values()]) {
      if (draft.hasFailed || (await this.save(draft))) continue;
      draft.hasFailed = true;
      hasNewFailure = true;
    }
    if (hasNewFailure) this.ports.onFailed(failure);
    // Once more, and silently: the author knows.
    for (const draft of [...this.drafts.values()]) if (draft.hasFailed) await this.save(draft);
    if (this.drafts.size > 0 && !this.stopTimer) this.flushSoon(SAVE_RETRY_DELAY_MS);
    this.ports.onSettled?.();
  }

  /** False when the draft is still to be saved. */
  private async save(draft: UnsavedDraft): Promise<boolean> {
    const { documentId: id, documentType, snapshot } = draft;
    if (this.drafts.get(id) !== draft) return true; // a newer one took its place, or a deletion took it
    const answer = await this.lifecycle
      .save(id, () => this.ports.save(toSaveInput(id, documentType, snapshot)))
      .catch(() => undefined);
    if (!this.lifecycle.isWritable(id)) return true;
    if (!answer) return false;
    if (this.drafts.get(id) === draft) this.drafts.delete(id);
    this.confirm(draft, answer.document);
    return true;
  }

  private confirm({ documentId, snapshot, text }: UnsavedDraft, record: DocumentRecord): void {
    const { document } = this;
    if (document?.id === documentId) {
      const { title, subtitle } = readSnapshot(record);
      this.stored = { record, text, snapshot: { ...snapshot, title, subtitle } };
      // The store's own title replaces a blank one, but never what was typed meanwhile.
      const taken = Object.entries({ title, subtitle }).filter(([name, value]) => {
        const field = document.fields[name as 'title' | 'subtitle'];
        return field === snapshot[name as 'title' | 'subtitle'] && field.trim() !== value;
      });
      if (taken.length > 0) this.change({ fields: { ...document.fields, ...Object.fromEntries(taken) } });
    }
    for (const listener of this.storeListeners) listener({ documentId, content: snapshot.content });
    this.ports.onSaved(record, snapshot.wordCount);
  }
}
