import { normalizeTagName } from '../../../shared/library/tagNames';
import type { TagAssignmentEdit, TagAssignmentState, TagListEntry, TagOwner } from '../../../shared/records';
import { createStore } from '../../session/observable';
import { enterUnsavedWork } from '../../session/unsavedWork';
import { answered } from './answered';
import { announceTagsChanged } from './tagEvents';
import type { TagAssignmentFieldProperties } from './tagProperties';

interface FieldState {
  /** The tags as stored; null until they were read. */
  stored: TagAssignmentState | null;
  /** They are being read anew after a save: what is shown holds, but nothing can be built upon it yet. */
  isReading: boolean;
  /** Only for a field that saves by itself. */
  edit: TagAssignmentEdit | null;
  /** A request that writes is under way. */
  isBusy: boolean;
  /** Holds until the tags are read again. */
  hasFailed: boolean;
}

type Surroundings = Pick<TagAssignmentFieldProperties, 'value' | 'onChange' | 'disabled'>;

const NO_IDS: readonly string[] = [];

export const sameTagIds = (one: readonly string[], other: readonly string[]): boolean =>
  JSON.stringify([...one].sort()) === JSON.stringify([...other].sort());

const isSameOwner = (one: TagOwner, other: TagOwner): boolean =>
  one.projectId === other.projectId && one.entityType === other.entityType && one.entityId === other.entityId;

/** The tags of one record while its field is shown. */
export class TagAssignment {
  readonly store = createStore<FieldState>({
    stored: null,
    isReading: true,
    edit: null,
    isBusy: false,
    hasFailed: false,
  });
  private readings = 0;
  private isGone = false;

  constructor(
    readonly owner: TagOwner,
    readonly workspacePath: string,
    /** Read at the moment of each change. */
    private readonly around: () => Surroundings,
  ) {}

  /** Answers how to end: what is answered later has nowhere to go. */
  start(): () => void {
    this.isGone = false;
    void this.read();
    return () => {
      this.isGone = true;
    };
  }

  private async read(): Promise<void> {
    this.readings += 1;
    const reading = this.readings;
    this.store.setState({ isReading: true, hasFailed: false });
    const stored = await window.lorewick.tags.assignment
      .state(this.owner)
      .then(answered)
      .catch(() => null);
    if (this.isGone || reading !== this.readings) return;
    const isOurs = stored?.workspacePath === this.workspacePath;
    this.store.setState({ stored: isOurs ? stored : null, isReading: false, hasFailed: !isOurs });
  }

  /** The choice that waits to be saved: by the field itself, or with the record around it, whose form holds it. */
  pendingEdit({ value, onChange }: Surroundings = this.around()): TagAssignmentEdit | null {
    const edit = (onChange ? value : this.store.getState().edit) ?? null;
    const isOurs = edit?.workspacePath === this.workspacePath && isSameOwner(edit.owner, this.owner);
    return isOurs ? edit : null;
  }

  selectedIds(around?: Surroundings): readonly string[] {
    return this.pendingEdit(around)?.tagIds ?? this.store.getState().stored?.assignedIds ?? NO_IDS;
  }

  /** The stored tags, when a change may be built upon them now. */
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

  /** Makes a tag and selects it; the tag stays even when the selection is given up. Answers whether it was made. */
  async create(name: string): Promise<boolean> {
    const stored = this.editable();
    if (!stored) return false;
    const { workspacePath } = stored;
    return this.write(async () => {
      normalizeTagName(name);
      const tag = answered(await window.lorewick.tags.create({ workspacePath, name, colorKey: 'neutral' }));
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
      answered(await window.lorewick.tags.assignment.save(edit));
      return () => {
        const { stored } = this.store.getState();
        this.store.setState({ edit: null, stored: stored && { ...stored, assignedIds: edit.tagIds } });
        void this.read();
        announceTagsChanged(edit.workspacePath);
      };
    });
  }

  /** One request at a time. `work` answers what follows from it, when the field is still there. */
  private async write(work: () => Promise<() => void>): Promise<boolean> {
    const release = enterUnsavedWork({ isWriting: true, isUnsaved: () => true });
    this.store.setState({ isBusy: true });
    const follow = await work().catch(() => null);
    release();
    if (this.isGone) return false;
    this.store.setState({ isBusy: false, ...(!follow && { hasFailed: true }) });
    follow?.();
    return follow !== null;
  }
}
