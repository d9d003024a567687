import { isFieldWriting, mayLeave, type UnsavedForm } from '../unsavedWork';

/** A draft with a navigation guard: while it has unsaved changes, leaving its screen asks to save or discard them. */
export abstract class GuardedDraft implements UnsavedForm {
  /** The navigation that was refused. It runs once the author has saved or discarded. */
  abstract pending: (() => void) | null;
  abstract readonly dirty: boolean;
  abstract readonly saving: boolean;
  abstract cancel: () => void;
  /** Returns false if unsaved changes are left. */
  abstract save: () => Promise<boolean>;
  abstract sayUnsaved: () => void;
  /** Whether another change is in progress on the screen, so that the author can't leave it yet. */
  protected readonly blocked: () => boolean = () => false;

  isUnsaved = (): boolean => this.dirty || this.saving;

  /** Of several navigations that are refused, only the first runs after saving or discarding. */
  mayLeave = (resume: () => void): boolean => {
    if (this.saving || this.blocked() || isFieldWriting()) return false;
    if (this.dirty) {
      this.pending ??= resume;
      return false;
    }
    this.cancel();
    return true;
  };

  /** For navigation within the screen. Asks first about other unsaved fields there, which would be discarded too. */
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

  /** Resumes the refused navigation. Before the draft is saved or discarded, it would be refused again. */
  private goOn(): void {
    const { pending } = this;
    this.pending = null;
    pending?.();
  }
}
