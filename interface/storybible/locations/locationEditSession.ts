import type { LocationRecord, LocationSaveInput } from '../../../shared/records';
import { withKeptForm } from '../../session/drafts';
import { GuardedDraft } from '../../session/navigation/guardedDraft';
import { isFieldWriting } from '../../session/unsavedWork';
import {
  type LocationForm,
  locationFormFromRecord,
  locationFormsDiffer,
  locationSaveInputFromForm,
} from './locationForm';

export interface LocationEditOwner {
  workspacePath: string;
  projectId: string;
}

export interface LocationEditDraft {
  owner: LocationEditOwner;
  /** The record as it was read: the host refuses the save when it has changed since. */
  original: LocationRecord;
  baseline: LocationForm;
  form: LocationForm;
  /** Whether all sub-locations move to the location's new book too. */
  moveSubtree: boolean;
}

export interface LocationSaveResult {
  location: LocationRecord;
  locations: LocationRecord[];
}

export const keptLocationId = ({ id }: LocationRecord): string => `location ${id}`;

const sameOwner = (one: LocationEditOwner, other: LocationEditOwner): boolean =>
  one.workspacePath === other.workspacePath && one.projectId === other.projectId;

/**
 * Edits one location at a time. Changes are kept until they are saved or discarded, also after a failed save or an
 * attempt to leave the screen.
 */
export class LocationEditSession extends GuardedDraft {
  draft: LocationEditDraft | null = null;
  saving = false;
  /** A code such as "LOCATION_NAME_REQUIRED", or the host's message, which may contain such a code. */
  error: string | null = null;
  private pendingNavigation: (() => void) | null = null;
  /** Increases when a draft begins or ends or the page closes, so that late answers to earlier saves are ignored. */
  private generation = 0;

  constructor(
    private readonly onChange: () => void,
    private readonly currentOwner: () => LocationEditOwner,
    private readonly persist: (input: LocationSaveInput) => Promise<LocationSaveResult>,
    private readonly onSaved: (result: LocationSaveResult) => void,
    protected override readonly blocked: () => boolean = () => false,
  ) {
    super();
  }

  get pending(): (() => void) | null {
    return this.pendingNavigation;
  }

  set pending(pending: (() => void) | null) {
    this.pendingNavigation = pending;
    this.onChange();
  }

  get dirty(): boolean {
    return this.draft !== null && locationFormsDiffer(this.draft.baseline, this.draft.form);
  }

  begin = (location: LocationRecord): void => {
    const owner = this.currentOwner();
    if (this.draft || this.saving || this.blocked() || location.projectId !== owner.projectId) return;
    this.draft = withKeptForm(keptLocationId(location), {
      owner: { ...owner },
      original: structuredClone(location),
      baseline: locationFormFromRecord(location),
      form: locationFormFromRecord(location),
      moveSubtree: false,
    });
    this.error = null;
    this.generation += 1;
    this.onChange();
  };

  update = <Field extends keyof LocationForm>(field: Field, value: LocationForm[Field]): void =>
    this.edit({ [field]: structuredClone(value) });

  /** Changes book and parent in one step, because the new book with the old parent could be an invalid hierarchy. */
  scope = (
    manuscriptId: string | null | undefined,
    parentLocationId: string | null | undefined,
    subtree: boolean,
  ): void =>
    this.edit({ manuscriptId: manuscriptId ?? '', parentLocationId: parentLocationId ?? '' }, subtree);

  private edit(change: Partial<LocationForm>, moveSubtree = this.draft?.moveSubtree ?? false): void {
    if (!this.draft || this.saving) return;
    this.draft = { ...this.draft, form: { ...this.draft.form, ...change }, moveSubtree };
    this.error = null;
    this.onChange();
  }

  cancel = (): void => {
    if (this.saving || isFieldWriting()) return;
    this.end();
    this.onChange();
  };

  private end(): void {
    this.draft = null;
    this.error = null;
    this.generation += 1;
  }

  private refuse(error: string): false {
    this.error = error;
    this.onChange();
    return false;
  }

  save = async (): Promise<boolean> => {
    const { draft } = this;
    if (!draft || this.saving || isFieldWriting()) return false;
    if (!draft.form.name.trim()) return this.refuse('LOCATION_NAME_REQUIRED');
    if (!this.dirty) {
      this.cancel();
      return true;
    }
    if (!sameOwner(draft.owner, this.currentOwner())) return this.refuse('LOCATION_OWNER_CHANGED');

    const { generation } = this;
    const isAwaited = () => this.generation === generation && sameOwner(draft.owner, this.currentOwner());
    this.saving = true;
    this.error = null;
    this.onChange();
    try {
      const result = await this.persist(saveInput(draft));
      if (!isAwaited()) return false;
      if (!belongsTo(draft, result.location)) throw new Error('LOCATION_OWNER_CHANGED');
      this.onSaved(result);
      this.end();
      return true;
    } catch (failure) {
      if (isAwaited()) this.error = (failure instanceof Error && failure.message) || 'LOCATION_SAVE_FAILED';
      return false;
    } finally {
      this.saving = false;
      this.onChange();
    }
  };

  sayUnsaved = (): void => {
    this.refuse('LOCATION_UNSAVED');
  };

  leave = (): void => {
    this.generation += 1;
    this.pendingNavigation = null;
  };
}

const saveInput = ({ owner, original, form, moveSubtree }: LocationEditDraft): LocationSaveInput => ({
  ...locationSaveInputFromForm(owner.projectId, form, original.id),
  editGuard: { workspacePath: owner.workspacePath, original },
  moveSubtree,
});

const belongsTo = ({ owner, original, form }: LocationEditDraft, answered: LocationRecord): boolean =>
  answered.id === original.id &&
  answered.projectId === owner.projectId &&
  answered.manuscriptId === (form.manuscriptId || null);
