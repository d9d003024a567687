import type { EntityRichRequest, RichFieldEdit } from '../../../shared/records';
import { RichFieldSession } from '../../editor/richField/richFieldSession';
import { createStore } from '../../session/observable';
import type { StoryList } from '../../session/storyLists';
import { enterUnsavedWork, type UnsavedText } from '../../session/unsavedWork';

export interface StoryRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
}

/** A record as the host has stored it, and with it every record of its kind in the project. */
export interface SavedRecord<Stored> {
  record: Stored;
  records: Stored[];
}

export type RichFieldName = Pick<EntityRichRequest, 'entityType' | 'fieldKey'>;

/** What a form that saves itself has to know of the records that it shows. */
export interface RecordKind<Stored extends StoryRecord, Form> {
  entityType: UnsavedText['type'];
  /** What the author calls a record. */
  nameField: keyof Form;
  /** The field whose text is formatted; the form holds its plain text. */
  richField?: RichFieldName;
  list(projectId: string): StoryList<Stored>;
  formOf(record: Stored): Form;
  save(record: Stored, form: Form, richField?: RichFieldEdit): Promise<SavedRecord<Stored>>;
}

interface EditingState<Form> {
  form: Form;
  /** "clean" until something is typed; a save that the author has outrun ends as "unsaved". */
  status: 'clean' | 'unsaved' | 'saving' | 'saved' | 'failed';
  /** Why the last save failed. */
  failure?: unknown;
}

/**
 * One record in a form that saves itself. Typing goes on while it saves, and what the host does not have yet is kept,
 * whatever the author looks at meanwhile.
 */
export class RecordEditing<Stored extends StoryRecord, Form extends object> {
  readonly store;
  /** What it refuses, the field itself says. */
  readonly richText = new RichFieldSession(() => new Error());
  /** Counts the changes; `stored` is the last one that the host has. */
  private typed = 0;
  private stored = 0;
  private running: Promise<boolean> | null = null;
  private leaveList: (() => void) | null = null;

  constructor(
    private readonly kind: RecordKind<Stored, Form>,
    private record: Stored,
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

  /** Ends when the host has everything typed until now, or could not take it. Answers which. */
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

  /** The record is deleted, or the author gives up what was typed. */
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
      // The formatted text was read again after the answer: a deletion may have changed the list meanwhile.
      if (list.records === known) list.replace(saved.records);
      else list.outdate();
      return true;
    } catch (failure) {
      this.store.setState({ failure });
      this.settle(sent, 'failed');
      return false;
    }
  }

  /** What was typed since then is left to the next save. */
  private settle(sent: number, status: 'saved' | 'failed'): void {
    const isNewest = this.typed === sent;
    this.store.setState({ status: isNewest ? status : 'unsaved' });
    if (this.stored >= this.typed) this.release();
  }

  /** A save has to name the stored text, so that is read first, and again when that has failed before. */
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
    this.leaveList ??= enterUnsavedWork({
      isUnsaved: () => this.stored < this.typed,
      autosave: this.save,
      texts: () => [{ type, id: this.id, label: String(this.store.getState().form[nameField]).trim() }],
    });
  }

  private release(): void {
    unsaved.delete(this.id);
    this.leaveList?.();
    this.leaveList = null;
  }
}

// biome-ignore lint/suspicious/noExplicitAny: records of every kind, each found again by its own kind
const unsaved = new Map<string, RecordEditing<any, any>>();

/** The record as it is stored, or as the author left it when that could not be saved yet. */
export function editRecord<Stored extends StoryRecord, Form extends object>(
  kind: RecordKind<Stored, Form>,
  record: Stored,
): RecordEditing<Stored, Form> {
  return unsaved.get(record.id) ?? new RecordEditing(kind, record);
}
