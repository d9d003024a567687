import { tagAssignmentsBusy } from './leaveSlots';

/** The ways out of a screen with a draft. Unsaved changes hold the author back until they are saved or given up. */
export abstract class HeldDraft {
  /** Where the author was going when the draft held them back. */
  abstract pending: (() => void) | null;
  abstract readonly dirty: boolean;
  abstract readonly saving: boolean;
  abstract cancel: () => void;
  /** Answers whether nothing is left to save. */
  abstract save: () => Promise<boolean>;
  /** The screen is busy with another change. */
  protected readonly blocked: () => boolean = () => false;

  /** Refused, the way out is remembered and opens once the author has saved or discarded; the first one counts. */
  canLeave = (resume: () => void): boolean => {
    if (this.saving || this.blocked() || tagAssignmentsBusy()) return false;
    if (this.dirty) {
      this.pending ??= resume;
      return false;
    }
    this.cancel();
    return true;
  };

  requestLeave = (resume: () => void): void => {
    if (this.canLeave(resume)) resume();
  };

  stay = (): void => {
    this.pending = null;
  };

  discardAndLeave = (): void => {
    if (this.saving || tagAssignmentsBusy()) return;
    this.cancel();
    this.goOn();
  };

  saveAndLeave = async (): Promise<void> => {
    if (await this.save()) this.goOn();
  };

  /** The way out asks every guard anew, so the draft must be gone before. */
  private goOn(): void {
    const { pending } = this;
    this.pending = null;
    pending?.();
  }
}
