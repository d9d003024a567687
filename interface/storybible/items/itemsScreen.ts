import type { ItemRecord, TagAssignmentEdit } from '../../../shared/records';
import type { Translator } from '../../i18n';
import { tagAssignmentsBusy } from '../../session/navigation/leaveSlots';
import { createStore } from '../../session/observable';
import { confirmDestructiveAction } from '../../ui/toasts';
import { ALL_ITEM_BOOKS, type ItemField, type ItemForm, itemForm } from './itemLists';

/** What the editor of an item holds, and what goes with its save. */
interface ItemDraft {
  form: ItemForm;
  imageId: string | null;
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
  /** A book's id, all books, or "" in a project without books. */
  scope: string;
  /** As the host answered them, be they of a book that the page doesn't know. */
  items: readonly ItemRecord[];
  selectedId: string | null;
  isLoading: boolean;
  /** A save, a creation or a deletion is under way. */
  isBusy: boolean;
  /** A catalogue key. */
  error: string;
  query: string;
  category: string;
  status: string;
  page: number;
  created: NewItem;
}

/** The page around the screen. */
export interface ItemsSurroundings {
  projectId: string;
  /** The book that the author is in; null or "" for none. */
  initialBookId: string | null;
  bookIds: readonly string[];
  onBookChange(bookId: string): void;
  t: Translator;
}

const draftOf = (item?: ItemRecord): ItemDraft => ({
  form: itemForm(item),
  imageId: item?.imageMediaId ?? null,
  tagEdit: null,
  isDirty: false,
});

const NOTHING_CHOSEN = { selectedId: null, ...draftOf() };
const NOTHING_FILTERED = { query: '', category: '', status: '', page: 0 };
const NOTHING_TYPED = { isOpen: false, name: '', category: '', imageId: null, tagEdit: null };

/** The list as it was left: who comes back sees it at once, while thousands of items are still on their way. */
let left: { list: string; items: readonly ItemRecord[] } | null = null;

/** The items of a book or of all books, and the one being edited, whose changes wait for "Save". */
export class ItemsScreen {
  readonly store = createStore<ItemsState>({
    ...NOTHING_CHOSEN,
    ...NOTHING_FILTERED,
    scope: '',
    items: [],
    isLoading: false,
    isBusy: false,
    error: '',
    created: { ...NOTHING_TYPED, bookId: '' },
  });
  private around: ItemsSurroundings | null = null;
  /** The project and the scope that the list belongs to. */
  private listed = '';
  /** The scope that the page has heard of. */
  private reported = '';
  /** Moves on with every change of scope, so that a late answer finds nobody. */
  private scopeGeneration = 0;

  private get state(): ItemsState {
    return this.store.getState();
  }

  private get selected(): ItemRecord | undefined {
    return this.state.items.find(({ id }) => id === this.state.selectedId);
  }

  /** Goes where the author has gone: to another book or project, or away from a book that was deleted. */
  follow(around: ItemsSurroundings): void {
    const before = this.around;
    this.around = around;
    const hasMoved = before?.projectId !== around.projectId || before.initialBookId !== around.initialBookId;
    this.enter((hasMoved && around.initialBookId) || this.state.scope);
  }

  /** The page is left: what is still answered has nowhere to go. */
  leave = (): void => {
    this.scopeGeneration += 1;
    left = this.state.isLoading ? null : { list: this.listed, items: this.state.items };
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
      const items = left?.list === list ? left.items : [];
      this.store.setState({ ...NOTHING_CHOSEN, ...NOTHING_FILTERED, scope, items, error: '' });
      void this.load(projectId, scope);
    }
    // Once for each choice: the page may refuse it, and asks the author each time.
    const isNew = scope !== this.reported;
    this.reported = scope;
    if (isNew && bookIds.includes(scope) && scope !== initialBookId) onBookChange(scope);
  }

  private async load(projectId: string, scope: string): Promise<void> {
    const generation = this.scopeGeneration;
    this.store.setState({ isLoading: scope !== '' });
    if (scope === '') return;
    const { items } = window.lorewick;
    const answer =
      scope === ALL_ITEM_BOOKS
        ? items.listProject(projectId)
        : items.list({ projectId, manuscriptId: scope });
    const change = await answer.then(
      (loaded) => ({ items: loaded }),
      () => ({ error: 'items.loadFailed' }),
    );
    if (generation !== this.scopeGeneration) return;
    this.store.setState({ ...change, isLoading: false });
    // An item chosen meanwhile was the one of the last visit.
    if (!this.state.isDirty) this.select(this.state.selectedId);
  }

  /** Whether the author may leave the item; asks when that costs changes. */
  canLeave = (): boolean => {
    const { isBusy, isDirty } = this.state;
    return !isBusy && (!isDirty || this.confirm('items.discard'));
  };

  /** The window neither closes nor reloads over unsaved changes. */
  holdWindow = (event: Event): void => {
    const { isDirty, isBusy, created } = this.state;
    if (!isDirty && !isBusy && !(created.isOpen && created.name)) return;
    event.preventDefault();
    this.store.setState({ error: 'items.unsaved' });
  };

  private confirm(question: string, values?: Record<string, string>): boolean {
    return this.around !== null && confirmDestructiveAction(this.around.t(question, values));
  }

  chooseScope = (scope: string): void => {
    if (scope !== this.state.scope && this.canLeave()) this.enter(scope);
  };

  select = (id: string | null): void => {
    this.store.setState({ selectedId: id, ...draftOf(this.state.items.find((item) => item.id === id)) });
  };

  backToList = (): void => {
    if (this.canLeave()) this.select(null);
  };

  /** A filter leads back to the first page. */
  filter = (change: Partial<Pick<ItemsState, 'query' | 'category' | 'status'>>): void =>
    this.store.setState({ ...change, page: 0 });

  turnTo = (page: number): void => this.store.setState({ page });

  edit = (field: ItemField, text: string): void =>
    this.store.setState(({ form }) => ({ form: { ...form, [field]: text }, isDirty: true }));

  change = (change: Partial<Pick<ItemDraft, 'imageId' | 'tagEdit'>>): void =>
    this.store.setState({ ...change, isDirty: true });

  save = async (): Promise<void> => {
    const item = this.selected;
    const { form, imageId, tagEdit } = this.state;
    if (!item?.manuscriptId || !form.name.trim() || tagAssignmentsBusy()) return;
    const { id, projectId, manuscriptId } = item;
    const input = {
      ...form,
      id,
      projectId,
      manuscriptId,
      imageMediaId: imageId,
      tagEdit: tagEdit ?? undefined,
    };
    await this.run(
      () => window.lorewick.items.save(input),
      (saved) => ({
        items: this.state.items.map((listed) => (listed.id === id ? saved : listed)),
        ...draftOf(saved),
      }),
      'items.saveFailed',
    );
  };

  remove = async (): Promise<void> => {
    const item = this.selected;
    if (!item?.manuscriptId || this.state.isBusy) return;
    if (!this.confirm('items.confirmDelete', { name: item.name })) return;
    const { id: itemId, projectId, manuscriptId } = item;
    await this.run(
      () => window.lorewick.items.delete({ projectId, manuscriptId, itemId }),
      () => ({ items: this.state.items.filter(({ id }) => id !== itemId), ...NOTHING_CHOSEN }),
      'items.deleteFailed',
    );
  };

  openCreate = (): void => {
    if (!this.around || !this.canLeave()) return;
    const { initialBookId, bookIds } = this.around;
    const bookId = bookIds.find((id) => id === initialBookId) ?? bookIds[0] ?? '';
    this.describe({ isOpen: true, bookId, tagEdit: null });
  };

  /** What was typed stays for the next time. */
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
    if (!name.trim() || !bookIds.includes(manuscriptId) || tagAssignmentsBusy()) return;
    const input = {
      ...{ projectId, manuscriptId, name, category },
      imageMediaId: imageId,
      tagEdit: tagEdit ?? undefined,
    };
    await this.run(
      () => window.lorewick.items.save(input),
      (item) => ({
        items: [...this.state.items, item],
        selectedId: item.id,
        ...draftOf(item),
        created: { ...NOTHING_TYPED, bookId: '' },
      }),
      'items.saveFailed',
    );
  };

  /** One request at a time. Its answer changes nothing when the author looks at another book by then. */
  private async run<Answer>(
    request: () => Promise<Answer>,
    follow: (answer: Answer) => Partial<ItemsState>,
    failure: string,
  ): Promise<void> {
    if (this.state.isBusy) return;
    const generation = this.scopeGeneration;
    this.store.setState({ isBusy: true, error: '' });
    const change = await request().then(follow, () => ({ error: failure }));
    this.store.setState({ isBusy: false, ...(generation === this.scopeGeneration && change) });
  }
}
