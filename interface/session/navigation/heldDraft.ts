import { isFieldWriting, mayLeave, type UnsavedWork } from '../unsavedWork';

/** The ways out of a screen with a draft. Unsaved changes hold the author back until they are saved or given up. */
export abstract class HeldDraft implements UnsavedWork {
  /** Where the author was going when the draft held them back. */
  abstract pending: (() => void) | null;
  abstract readonly dirty: boolean;
  abstract readonly saving: boolean;
  abstract cancel: () => void;
  /** Answers whether nothing is left to save. */
  abstract save: () => Promise<boolean>;
  abstract sayUnsaved: () => void;
  /** The screen is busy with another change. */
  protected readonly blocked: () => boolean = () => false;

  isUnsaved = (): boolean => this.dirty || this.saving;

  /** Refused, the way out is remembered and opens once the author has saved or discarded; the first one counts. */
  mayLeave = (resume: () => void): boolean => {
    if (this.saving || this.blocked() || isFieldWriting()) return false;
    if (this.dirty) {
      this.pending ??= resume;
      return false;
    }
    this.cancel();
    return true;
  };

  /** For a way within the screen: the lines that are typed beside the draft would go too, and are asked first. */
  requestLeave = (resume: () => void): void => {
    if (mayLeave(() => this.requestLeave(resume)) && this.mayLeave(resume)) resume();
  };

  stay = (): void => {
    this.pending = null;
  };

  discardAndLeave = (): void => {
    if (this.saving || isFieldWriting()) return;
    this.cancel();
    this.goOn();
  };

  saveAndLeave = async (): Promise<void> => {
    if (await this.save()) this.goOn();
  };

  /** The way out asks for unsaved work anew, so the draft must be gone before. */
  private goOn(): void {
    const { pending } = this;
    this.pending = null;
    pending?.();
  }
}
