import { createStore } from '../../session/observable';
import { formatNoteTags, parseNoteTags } from './noteTagTexts';

/** The tags of a note as its author writes them: one text, and one save after another. */
export class NoteTagField {
  readonly store;
  private saved: string;
  private saves = Promise.resolve();

  constructor(
    stored: string,
    /** Answers whether they were saved. */
    private readonly save: (tags: string | null) => Promise<boolean>,
  ) {
    this.store = createStore({ text: stored });
    this.saved = tidy(stored);
  }

  write = (text: string): void => this.store.setState({ text });

  /** They were saved, or changed elsewhere. What says the same stays as it is being written. */
  take(stored: string): void {
    if (!this.isUnsaved() && tidy(this.store.getState().text) !== tidy(stored)) this.write(stored);
    this.saved = tidy(stored);
  }

  change(edit: (tags: string[]) => string[]): void {
    this.write(formatNoteTags(edit(parseNoteTags(this.store.getState().text))));
    void this.flush();
  }

  /** The field was left. */
  leave = (): void => this.change((tags) => tags);

  isUnsaved = (): boolean => tidy(this.store.getState().text) !== this.saved;

  flush = (): Promise<void> => {
    this.saves = this.saves.then(async () => {
      const tags = tidy(this.store.getState().text);
      if (tags !== this.saved && (await this.save(tags || null))) this.saved = tags;
    });
    return this.saves;
  };
}

const tidy = (text: string): string => formatNoteTags(parseNoteTags(text));
