import type { DocumentRecord } from '../../../shared/records';
import { createStore } from '../../session/observable';
import { registerAutosave } from '../../session/unsavedWork';
import { formatNoteTags, parseNoteTags } from './noteTagTexts';

/** Fields with unsaved tags by note id, to be used again when the note is reopened. */
const unsavedFields = new Map<string, NoteTagField>();

export const noteTagField = (note: DocumentRecord): NoteTagField =>
  unsavedFields.get(note.id) ?? new NoteTagField(note);

/** The text field for a note's tags. Its saves run one after another. */
export class NoteTagField {
  readonly store;
  /** Resolves to whether the tags were saved. */
  save: (tags: string | null) => Promise<boolean> = async () => false;
  private saved: string;
  private isSaving = false;
  private saves = Promise.resolve();
  private unregister: (() => void) | null = null;

  constructor(private readonly note: Pick<DocumentRecord, 'id' | 'title' | 'tags'>) {
    const stored = note.tags ?? '';
    this.store = createStore({ text: stored });
    this.saved = tidy(stored);
  }

  setText = (text: string): void => {
    this.store.setState({ text });
    this.updateRegistration();
  };

  /** Called when the stored tags change. Replaces the text unless it is unsaved or contains the same tags. */
  syncStored(stored: string): void {
    if (!this.isUnsaved() && tidy(this.store.getState().text) !== tidy(stored)) this.setText(stored);
    this.saved = tidy(stored);
    this.updateRegistration();
  }

  change(edit: (tags: string[]) => string[]): void {
    this.setText(formatNoteTags(edit(parseNoteTags(this.store.getState().text))));
    void this.flush();
  }

  /** Formats the text and saves it. */
  onBlur = (): void => this.change((tags) => tags);

  /** True during a save too: if the author then types the old tags again, they have to be saved after it. */
  isUnsaved = (): boolean => this.isSaving || tidy(this.store.getState().text) !== this.saved;

  flush = (): Promise<void> => {
    this.saves = this.saves.then(async () => {
      const tags = tidy(this.store.getState().text);
      this.isSaving = tags !== this.saved;
      if (this.isSaving && (await this.save(tags || null))) this.saved = tags;
      this.isSaving = false;
      this.updateRegistration();
    });
    return this.saves;
  };

  private updateRegistration(): void {
    const { id, title } = this.note;
    if (!this.isUnsaved()) {
      unsavedFields.delete(id);
      this.unregister?.();
      this.unregister = null;
      return;
    }
    unsavedFields.set(id, this);
    this.unregister ??= registerAutosave({
      isUnsaved: this.isUnsaved,
      autosave: this.flush,
      texts: () => [{ type: 'document', id, label: title }],
      prepareDelete: async (deleted) => ({
        commit: () => {
          if (deleted === id) this.syncStored(this.store.getState().text); // a deleted note's tags need no saving
        },
        rollback() {},
      }),
    });
  }
}

const tidy = (text: string): string => formatNoteTags(parseNoteTags(text));
