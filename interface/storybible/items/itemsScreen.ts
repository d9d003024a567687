import type { ItemRecord, ItemSaveInput, TagAssignmentEdit } from '../../../shared/records';
import type { Translator } from '../../i18n';
import { GuardedDraft } from '../../session/navigation/guardedDraft';
import { createStore } from '../../session/observable';
import { ask } from '../../session/questions';
import { changeLinks, storyList } from '../../session/storyLists';
import { isFieldWriting } from '../../session/unsavedWork';
import { ALL_ITEM_BOOKS, type ItemField, type ItemForm, itemForm } from './itemLists';

/** The state of the item editor. */
interface ItemDraft {
  form: ItemForm;
  /** undefined until the author changes it: the host refuses an image that was deleted since the item was opened. */
  imageId: string | null | undefined;
  tagEdit: TagAssignmentEdit | null;
  isDirty: boolean;
}

interface NewItem {
  isOpen: boolean;
  name: string;
  category: string;
  bookId: string;
  imageId: string | null;
  tagEdit: TagAssignmentEdit | null;
}

export interface ItemsState extends ItemDraft {
  /** The chosen book's id, `ALL_ITEM_BOOKS`, or "" in a project without books. */
  scope: string;
  selectedId: string | null;
  /** A save, a creation or a deletion is in progress. */
  isBusy: boolean;
  /** The translation key of the error message, or "". */
  error: string;
  query: string;
  category: string;
  status: string;
  page: number;
  /** The form for a new item, which isn't created yet. */
  created: NewItem;
  pending: (() => void) | null;
}

/** The current state of the page. */
export interface ItemsSurroundings {
  projectId: string;
  /** The book that is open in the window; null or "" for none. */
  initialBookId: string | null;
  bookIds: readonly string[];
  onBookChange(bookId: string): void;
  t: Translator;
}

const draftOf = (item?: ItemRecord): ItemDraft => ({
  form: itemForm(item),
  imageId: undefined,
  tagEdit: null,
  isDirty: false,
});

const NOTHING_CHOSEN = { selectedId: null, ...draftOf() };
const NOTHING_FILTERED = { query: '', category: '', status: '', page: 0 };
const NOTHING_TYPED = { isOpen: false, name: '', category: '', imageId: null, tagEdit: null };

/** The state of the items page, and the actions of its buttons and fields. Changes of an item are saved with "Save". */
export class ItemsScreen extends GuardedDraft {
  readonly store = createStore<ItemsState>({
    ...NOTHING_CHOSEN,
    ...NOTHING_FILTERED,
    scope: '',
    isBusy: false,
    error: '',
    created: { ...NOTHING_TYPED, bookId: '' },
    pending: null,
  });
  private around: ItemsSurroundings | null = null;
  /** The project and scope of the current list, to notice when either changes. */
  private listed = '';
  /** The scope that was reported last, so that `onBookChange` is called only once for each change. */
  private reported = '';
  /** Increases when the project or scope changes or the page closes, so that late answers are ignored. */
  private scopeGeneration = 0;

  private get state(): ItemsState {
    return this.store.getState();
  }

  get pending(): (() => void) | null {
    return this.state.pending;
  }

  set pending(pending: (() => void) | null) {
    this.store.setState({ pending });
  }

  get dirty(): boolean {
    return this.state.isDirty;
  }

  get saving(): boolean {
    return this.state.isBusy;
  }

  private find(id: string | null): ItemRecord | undefined {
    return this.around
      ? storyList('item', this.around.projectId).records.find((item) => item.id === id)
      : undefined;
  }

  /** Takes the page's new state. Switches the book if the author went to another one, or if it was deleted. */
  follow(around: ItemsSurroundings): void {
    const before = this.around;
    this.around = around;
    const hasMoved = before?.projectId !== around.projectId || before.initialBookId !== around.initialBookId;
    this.enter((hasMoved && around.initialBookId) || this.state.scope);
  }

  /** Call it when the page unmounts, so that late answers are ignored. */
  leave = (): void => {
    this.scopeGeneration += 1;
    this.listed = '';
    this.reported = '';
  };

  private enter(wanted: string): void {
    if (!this.around) return;
    const { projectId, bookIds, initialBookId, onBookChange } = this.around;
    const isKnown = wanted === ALL_ITEM_BOOKS || bookIds.includes(wanted);
    const scope = isKnown ? wanted : (bookIds[0] ?? '');
    const list = JSON.stringify([projectId, scope]);
    if (list !== this.listed) {
      this.listed = list;
      this.scopeGeneration += 1;
      this.store.setState({ ...NOTHING_CHOSEN, ...NOTHING_FILTERED, scope, error: '' });
    }
    // Reports a chosen book only once: if unsaved changes prevent its opening, each report would ask about them again.
    const isNew = scope !== this.reported;
    this.reported = scope;
    if (isNew && bookIds.includes(scope) && scope !== initialBookId) onBookChange(scope);
  }

  /** After the list was loaded: updates the open item, which may come from cached data, unless it was edited. */
  refresh = (): void => {
    if (!this.dirty && !this.saving) this.cancel();
  };

  sayUnsaved = (): void => {
    this.store.setState({ error: 'common.saveBeforeClosing' });
  };

  chooseScope = (scope: string): void => {
    if (scope !== this.state.scope) this.requestLeave(() => this.enter(scope));
  };

  select = (id: string | null): void =>
    this.store.setState({ selectedId: id, ...draftOf(this.find(id)), error: '' });

  cancel = (): void => this.select(this.state.selectedId);

  backToList = (): void => this.requestLeave(() => this.select(null));

  /** Changes a filter, and goes back to the first page. */
  filter = (change: Partial<Pick<ItemsState, 'query' | 'category' | 'status'>>): void =>
    this.store.setState({ ...change, page: 0 });

  showPage = (page: number): void => this.store.setState({ page });

  edit = (field: ItemField, text: string): void =>
    this.store.setState(({ form }) => ({ form: { ...form, [field]: text }, isDirty: true }));

  change = (change: Partial<Pick<ItemDraft, 'imageId' | 'tagEdit'>>): void =>
    this.store.setState({ ...change, isDirty: true });

  save = async (): Promise<boolean> => {
    const { form, imageId, tagEdit, selectedId, isDirty } = this.state;
    const item = this.find(selectedId);
    if (!isDirty) return true;
    if (!item?.manuscriptId || isFieldWriting()) return false;
    if (!form.name.trim()) {
      this.store.setState({ error: 'items.saveFailed' });
      return false;
    }
    const { id, projectId, manuscriptId } = item;
    const input = {
      ...form,
      id,
      projectId,
      manuscriptId,
      imageMediaId: imageId,
      tagEdit: tagEdit ?? undefined,
    };
    return this.run(() => saveItem(input), draftOf, 'items.saveFailed');
  };

  remove = async (): Promise<void> => {
    const item = this.find(this.state.selectedId);
    if (!item?.manuscriptId || this.state.isBusy || !this.around) return;
    const { t } = this.around;
    const { id: itemId, projectId, manuscriptId } = item;
    const isMeant = await ask(t('items.confirmDelete', { name: item.name }), t('common.delete'));
    if (!isMeant || !this.find(itemId)) return;
    await this.run(
      async () => {
        await changeLinks(projectId, window.lorewick.items.delete({ projectId, manuscriptId, itemId }));
        storyList('item', projectId).drop(itemId);
      },
      () => NOTHING_CHOSEN,
      'items.deleteFailed',
    );
  };

  openCreate = (): void =>
    this.requestLeave(() => {
      if (!this.around) return;
      const { initialBookId, bookIds } = this.around;
      const bookId = bookIds.find((id) => id === initialBookId) ?? bookIds[0] ?? '';
      this.describe({ isOpen: true, bookId, tagEdit: null });
    });

  /** Keeps what was typed for the next time the dialog opens. */
  closeCreate = (): void => {
    if (!this.state.isBusy) this.describe({ isOpen: false });
  };

  describe = (change: Partial<NewItem>): void =>
    this.store.setState(({ created }) => ({ created: { ...created, ...change } }));

  create = async (): Promise<void> => {
    if (!this.around) return;
    const { projectId, bookIds } = this.around;
    const { scope, created } = this.state;
    const { name, category, imageId, tagEdit } = created;
    const manuscriptId = scope === ALL_ITEM_BOOKS ? created.bookId : scope;
    if (!name.trim() || !bookIds.includes(manuscriptId) || isFieldWriting()) return;
    const input = {
      ...{ projectId, manuscriptId, name, category },
      imageMediaId: imageId,
      tagEdit: tagEdit ?? undefined,
    };
    await this.run(
      () => saveItem(input),
      (item) => ({
        selectedId: item.id,
        ...draftOf(item),
        created: { ...NOTHING_TYPED, bookId: '' },
      }),
      'items.saveFailed',
    );
  };

  /** Runs one request at a time. Its answer is ignored if the author has gone to another book meanwhile. */
  private async run<Answer>(
    request: () => Promise<Answer>,
    stateAfter: (answer: Answer) => Partial<ItemsState>,
    failure: string,
  ): Promise<boolean> {
    if (this.state.isBusy) return false;
    const generation = this.scopeGeneration;
    this.store.setState({ isBusy: true, error: '' });
    const change = await request().then(stateAfter, () => ({ error: failure }));
    const isHere = generation === this.scopeGeneration;
    this.store.setState({ isBusy: false, ...(isHere && change) });
    return isHere && !('error' in change);
  }
}

async function saveItem(input: ItemSaveInput): Promise<ItemRecord> {
  const saved = await window.lorewick.items.save(input);
  storyList('item', saved.projectId).keep(saved);
  return saved;
}
