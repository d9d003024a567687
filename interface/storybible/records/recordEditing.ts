import type { EntityRichRequest, RichFieldEdit } from '../../../shared/records';
import { RichFieldSession } from '../../editor/richField/richFieldSession';
import { createStore } from '../../session/observable';
import type { StoryList } from '../../session/storyLists';
import { registerAutosave, type UnsavedText } from '../../session/unsavedWork';

export interface StoryRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
}

/** What a save returns: the stored record, and all records of its kind in the project. */
export interface SavedRecord<Stored> {
  record: Stored;
  records: Stored[];
}

export type RichFieldName = Pick<EntityRichRequest, 'entityType' | 'fieldKey'>;

/** Describes a kind of record for its form with autosave. */
export interface RecordKind<Stored extends StoryRecord, Form> {
  entityType: UnsavedText['type'];
  /** The field with the record's name or title. */
  nameField: keyof Form;
  /** The field whose text is formatted; the form holds its plain text. */
  richField?: RichFieldName;
  list(projectId: string): StoryList<Stored>;
  formOf(record: Stored): Form;
  save(record: Stored, form: Form, richField?: RichFieldEdit): Promise<SavedRecord<Stored>>;
}

interface EditingState<Form> {
  form: Form;
  /** "clean" until the first change. After a save it is "unsaved" if the author has typed on meanwhile. */
  status: 'clean' | 'unsaved' | 'saving' | 'saved' | 'failed';
  /** The error of the last failed save. */
  failure?: unknown;
}

/**
 * The form of one record, with autosave. The author can type on during a save, and unsaved changes are kept while other
 * records or pages are shown.
 */
export class RecordEditing<Stored extends StoryRecord, Form extends object> {
  readonly store;
  /** The state of the formatted field. The errors of its saves have no message, because the field shows its own. */
  readonly richText = new RichFieldSession(() => new Error());
  /** Revision numbers: `typed` is the author's last change, `stored` the last one that was saved. */
  private typed = 0;
  private stored = 0;
  private running: Promise<boolean> | null = null;
  private unregister: (() => void) | null = null;

  constructor(
    private readonly kind: RecordKind<Stored, Form>,
    /** As last saved. During a save, the list may already have a newer version, which can still fail. */
    public record: Stored,
  ) {
    this.store = createStore<EditingState<Form>>({ form: kind.formOf(record), status: 'clean' });
  }

  get id(): string {
    return this.record.id;
  }

  update = (change: Partial<Form>): void => {
    this.typed += 1;
    this.store.setState(({ form }) => ({ form: { ...form, ...change }, status: 'unsaved' }));
    this.keep();
  };

  /** Saves everything typed until now. Returns false if that failed. */
  save = async (): Promise<boolean> => {
    const wanted = this.typed;
    while (this.stored < wanted) {
      this.running ??= this.send().finally(() => {
        this.running = null;
      });
      if (!(await this.running)) return false;
    }
    return true;
  };

  /** Drops unsaved changes, after the record was deleted or the author has discarded them. */
  forget(): void {
    this.stored = Number.POSITIVE_INFINITY;
    this.release();
  }

  private async send(): Promise<boolean> {
    const { richField } = this.kind;
    let sent = this.typed;
    this.store.setState({ status: 'saving' });
    try {
      if (richField) await this.readRichText(richField);
      sent = this.typed;
      const { form } = this.store.getState();
      const list = this.kind.list(this.record.projectId);
      let known = list.records;
      const save = async (edit?: RichFieldEdit) => {
        const answer = await this.kind.save(this.record, form, edit);
        known = list.records;
        return answer;
      };
      const saved = richField ? await this.richText.save(save, ({ record }) => record) : await save();
      if (!saved) throw new Error();
      this.record = saved.record;
      this.stored = Math.max(this.stored, sent);
      this.settle(sent, 'saved');
      // `richText.save` ends some time after the host's answer. If the list has changed since, the answer is outdated.
      if (list.records === known) list.replace(saved.records);
      else list.outdate();
      return true;
    } catch (failure) {
      this.store.setState({ failure });
      this.settle(sent, 'failed');
      return false;
    }
  }

  /** Sets the status after a save: changes made since it was sent are still unsaved. */
  private settle(sent: number, status: 'saved' | 'failed'): void {
    const isNewest = this.typed === sent;
    this.store.setState({ status: isNewest ? status : 'unsaved' });
    if (this.stored >= this.typed) this.release();
  }

  /** Loads the stored rich text, because a save must name the version it replaces. Retries if loading failed before. */
  private async readRichText(field: RichFieldName): Promise<void> {
    const { store } = this.richText;
    const { id: entityId, projectId, manuscriptId } = this.record;
    const { hasFailed, draft, confirmed } = store.getState();
    if (hasFailed) this.richText.open(null);
    this.richText.open({ ...field, entityId, projectId, manuscriptId });
    if (hasFailed) store.setState({ draft, confirmed });
    await new Promise<void>((resolve) => {
      const isRead = () => store.getState().loaded !== null || store.getState().hasFailed;
      if (isRead()) return resolve();
      const stop = store.subscribe(() => {
        if (!isRead()) return;
        stop();
        resolve();
      });
    });
  }

  private keep(): void {
    unsaved.set(this.id, this);
    const { entityType: type, nameField } = this.kind;
    this.unregister ??= registerAutosave({
      isUnsaved: () => this.stored < this.typed,
      autosave: this.save,
      texts: () => [{ type, id: this.id, label: String(this.store.getState().form[nameField]).trim() }],
    });
  }

  private release(): void {
    unsaved.delete(this.id);
    this.unregister?.();
    this.unregister = null;
  }
}

// biome-ignore lint/suspicious/noExplicitAny: holds records of every kind, and each kind only looks up its own
const unsaved = new Map<string, RecordEditing<any, any>>();

/** Returns the form that still has unsaved changes of this record, or a new one. */
export function editRecord<Stored extends StoryRecord, Form extends object>(
  kind: RecordKind<Stored, Form>,
  record: Stored,
): RecordEditing<Stored, Form> {
  return unsaved.get(record.id) ?? new RecordEditing(kind, record);
}
