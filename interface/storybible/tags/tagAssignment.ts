import { normalizeTagName } from '../../../shared/library/tagNames';
import type { TagAssignmentEdit, TagAssignmentState, TagListEntry, TagOwner } from '../../../shared/records';
import { createStore } from '../../session/observable';
import { registerForm } from '../../session/unsavedWork';
import { announceTagsChanged } from './tagEvents';
import type { TagAssignmentFieldProperties } from './tagProperties';
import { unwrapResult } from './unwrapResult';

interface FieldState {
  /** The stored tags; null until they are loaded. */
  stored: TagAssignmentState | null;
  /** The stored tags are loading. While they reload after a save, the tags stay visible but can't be edited. */
  isReading: boolean;
  /** The unsaved selection of a field with its own "Save". */
  edit: TagAssignmentEdit | null;
  /** A selection is being saved, or a tag created. */
  isBusy: boolean;
  /** Loading the tags has failed, or saving a change of them. */
  hasFailed: boolean;
}

type Surroundings = Pick<TagAssignmentFieldProperties, 'value' | 'onChange' | 'disabled'>;

const NO_IDS: readonly string[] = [];

export const sameTagIds = (one: readonly string[], other: readonly string[]): boolean =>
  JSON.stringify([...one].sort()) === JSON.stringify([...other].sort());

const isSameOwner = (one: TagOwner, other: TagOwner): boolean =>
  one.projectId === other.projectId && one.entityType === other.entityType && one.entityId === other.entityId;

/** The state and actions of the tag field of one record. */
export class TagAssignment {
  readonly store = createStore<FieldState>({
    stored: null,
    isReading: true,
    edit: null,
    isBusy: false,
    hasFailed: false,
  });
  private readings = 0;
  private isUnmounted = false;

  constructor(
    readonly owner: TagOwner,
    readonly workspacePath: string,
    /** Returns the current properties of the field. */
    private readonly around: () => Surroundings,
  ) {}

  /** Loads the tags. Returns a function for unmounting, after which late answers are ignored. */
  start(): () => void {
    this.isUnmounted = false;
    void this.read();
    return () => {
      this.isUnmounted = true;
    };
  }

  private async read(): Promise<void> {
    this.readings += 1;
    const reading = this.readings;
    this.store.setState({ isReading: true, hasFailed: false });
    const stored = await window.lorewick.tags.assignment
      .state(this.owner)
      .then(unwrapResult)
      .catch(() => null);
    if (this.isUnmounted || reading !== this.readings) return;
    const isOurs = stored?.workspacePath === this.workspacePath;
    this.store.setState({ stored: isOurs ? stored : null, isReading: false, hasFailed: !isOurs });
  }

  /** The unsaved selection: the field's own, or the one in the form around it. */
  pendingEdit({ value, onChange }: Surroundings = this.around()): TagAssignmentEdit | null {
    const edit = (onChange ? value : this.store.getState().edit) ?? null;
    const isOurs = edit?.workspacePath === this.workspacePath && isSameOwner(edit.owner, this.owner);
    return isOurs ? edit : null;
  }

  selectedIds(around?: Surroundings): readonly string[] {
    return this.pendingEdit(around)?.tagIds ?? this.store.getState().stored?.assignedIds ?? NO_IDS;
  }

  /** The stored tags, or null if they can't be edited now. */
  private editable(): TagAssignmentState | null {
    const { stored, isReading, isBusy } = this.store.getState();
    return isReading || isBusy || this.around().disabled ? null : stored;
  }

  private select(tagIds: string[]): void {
    const stored = this.editable();
    if (!stored) return;
    const { workspacePath, assignedIds: expectedIds } = stored;
    const edit = sameTagIds(tagIds, expectedIds)
      ? null
      : { workspacePath, owner: this.owner, expectedIds, tagIds };
    const { onChange } = this.around();
    if (onChange) onChange(edit);
    else this.store.setState({ edit });
  }

  readonly add = (id: string): void => this.select([...this.selectedIds(), id]);
  readonly remove = (id: string): void =>
    this.select(this.selectedIds().filter((selected) => selected !== id));
  readonly discard = (): void => this.store.setState({ edit: null });

  /** Creates a tag and selects it, or returns false. Discarding the selection doesn't delete the tag. */
  async create(name: string): Promise<boolean> {
    const stored = this.editable();
    if (!stored) return false;
    const { workspacePath } = stored;
    return this.write(async () => {
      normalizeTagName(name);
      const tag = unwrapResult(
        await window.lorewick.tags.create({ workspacePath, name, colorKey: 'neutral' }),
      );
      const made: TagListEntry = { ...tag, usageCount: 0, typeCounts: {} };
      return () => {
        this.store.setState({ stored: { ...stored, tags: [...stored.tags, made] } });
        this.add(tag.id);
      };
    });
  }

  async save(): Promise<void> {
    const { edit } = this.store.getState();
    if (!edit || !this.editable()) return;
    await this.write(async () => {
      unwrapResult(await window.lorewick.tags.assignment.save(edit));
      return () => {
        const { stored } = this.store.getState();
        this.store.setState({ edit: null, stored: stored && { ...stored, assignedIds: edit.tagIds } });
        void this.read();
        announceTagsChanged(edit.workspacePath);
      };
    });
  }

  /** Sends a change. `request` returns a function that updates the state; it runs only if the field is still shown. */
  private async write(request: () => Promise<() => void>): Promise<boolean> {
    const release = registerForm({ isWriting: true, isUnsaved: () => true });
    this.store.setState({ isBusy: true });
    const follow = await request().catch(() => null);
    release();
    if (this.isUnmounted) return false;
    this.store.setState({ isBusy: false, ...(!follow && { hasFailed: true }) });
    follow?.();
    return follow !== null;
  }
}
