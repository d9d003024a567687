import type {
  ReferenceBookRecord,
  ReferenceEntryRecord,
  ReferenceListInput,
  ReferenceListPage,
  ReferenceType,
} from '../../../shared/records';
import type { Translator } from '../../i18n';
import { withKeptForm } from '../../session/drafts';
import { GuardedDraft } from '../../session/navigation/guardedDraft';
import { type Choice, choose } from '../../session/navigation/lastChoice';
import { createStore } from '../../session/observable';
import { ask } from '../../session/questions';
import { emptyReference, formOf, isBlank, isTooLong, type ReferenceForm } from './referenceForm';

const PAGE_SIZE = 30;
const FILTER_DELAY_MS = 180;

interface ReferenceFilters {
  query: string;
  /** The type of the entries to list; empty for all. */
  type: ReferenceType | '';
  /** Lists the entries of a book, given its id, or those of no book ("unassociated"), or "all". */
  association: string;
  sort: NonNullable<ReferenceListInput['sort']>;
  favorites: boolean;
}

interface ReferencesState extends ReferenceFilters {
  /** The page of the list that was loaded last; null before the first. */
  page: ReferenceListPage | null;
  /** The index of the first entry on the requested page. */
  offset: number;
  isLoading: boolean;
  books: ReferenceBookRecord[];
  /** The open entry as it is stored. */
  selected: ReferenceEntryRecord | null;
  isCreating: boolean;
  form: ReferenceForm;
  /** The JSON of the form when it was opened or last saved. If it differs, there are unsaved changes. */
  baseline: string;
  isBusy: boolean;
  /** The translation key of the error message; empty for none. */
  error: string;
  pending: (() => void) | null;
}

/** What the screen needs from the component that renders it. */
interface Surroundings {
  t: Translator;
  /** Focuses the text field, unless the author has done something else since `choice`. */
  focusContent(choice: Choice): void;
  focusNewButton(choice: Choice): void;
}

const pristine = (form: ReferenceForm) => ({ form, baseline: JSON.stringify(form), error: '' });

export const isFiltered = ({ query, type, association, favorites }: ReferenceFilters): boolean =>
  query !== '' || type !== '' || association !== 'all' || favorites;

const isDirty = ({ isCreating, selected, form, baseline }: ReferencesState): boolean =>
  (isCreating || selected !== null) && JSON.stringify(form) !== baseline;

export const canSave = (state: ReferencesState): boolean =>
  !state.isBusy && (state.isCreating || isDirty(state)) && !isTooLong(state.form) && !isBlank(state.form);

/** The reference library of one workspace: its list, and the entry that is being written. */
export class ReferencesScreen extends GuardedDraft {
  readonly store = createStore<ReferencesState>({
    query: '',
    type: '',
    association: 'all',
    sort: 'updated',
    favorites: false,
    page: null,
    offset: 0,
    isLoading: false,
    books: [],
    selected: null,
    isCreating: false,
    ...pristine(emptyReference()),
    isBusy: false,
    pending: null,
  });
  around: Surroundings | null = null;
  private request = 0;
  private timer = 0;

  constructor(private readonly workspacePath: string) {
    super();
  }

  private get state(): ReferencesState {
    return this.store.getState();
  }

  get pending(): (() => void) | null {
    return this.state.pending;
  }

  set pending(pending: (() => void) | null) {
    this.store.setState({ pending });
  }

  get dirty(): boolean {
    return isDirty(this.state);
  }

  get saving(): boolean {
    return this.state.isBusy;
  }

  /** The id under which an entry's unsaved form is kept. `entry` is null for a new one. */
  keptId = (entry: ReferenceEntryRecord | null): string => `reference ${entry?.id ?? this.workspacePath}`;

  enter = (): void => {
    void this.list();
    void this.loadBooks();
  };

  leave = (): void => {
    this.request += 1;
    clearTimeout(this.timer);
  };

  private async loadBooks(): Promise<void> {
    try {
      this.store.setState({ books: await window.lorewick.references.books(this.workspacePath) });
    } catch {
      this.store.setState({ error: 'references.loadFailed' });
    }
  }

  /** Debounced: the list is loaded, from its first page, once the author has stopped typing. */
  filter = (change: Partial<ReferenceFilters>): void => {
    this.store.setState({ ...change, offset: 0, isLoading: true });
    this.request += 1;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => void this.list(), FILTER_DELAY_MS);
  };

  turnPage = (pages: 1 | -1): void => {
    const { offset, page, isLoading } = this.state;
    const next = Math.max(0, offset + pages * PAGE_SIZE);
    if (isLoading || next === offset || next >= (page?.total ?? 0)) return;
    this.store.setState({ offset: next });
    void this.list();
  };

  list = async (): Promise<void> => {
    clearTimeout(this.timer);
    this.request += 1;
    const { request, workspacePath } = this;
    const { query, type, association, sort, favorites, offset } = this.state;
    this.store.setState({ isLoading: true });
    try {
      const page = await window.lorewick.references.list({
        ...{
          workspacePath,
          kind: 'workspace',
          query,
          association,
          sort,
          favorites,
          offset,
          limit: PAGE_SIZE,
        },
        ...(type && { type }),
      });
      if (request !== this.request) return;
      if (page.total > 0 && offset >= page.total) {
        // The requested page is gone, because its last entry was deleted: loads the page before it.
        this.store.setState({ offset: Math.floor((page.total - 1) / PAGE_SIZE) * PAGE_SIZE });
        return this.list();
      }
      this.store.setState(({ error }) => ({
        page,
        isLoading: false,
        error: error === 'references.loadFailed' ? '' : error,
      }));
    } catch {
      if (request === this.request) this.store.setState({ error: 'references.loadFailed', isLoading: false });
    }
  };

  sayUnsaved = (): void => {
    this.store.setState({ error: 'common.saveBeforeClosing' });
    this.around?.focusContent(choose());
  };

  open = (id: string): void => this.requestLeave(() => void this.read(id));

  private async read(id: string): Promise<void> {
    const { workspacePath } = this;
    const choice = choose();
    const answer = await window.lorewick.references
      .get({ workspacePath, kind: 'workspace', id })
      .then((entry) => entry ?? 'references.unavailable')
      .catch(() => 'references.loadFailed');
    if (!choice.isLast()) return;
    if (typeof answer === 'string') return this.store.setState({ error: answer });
    const form = withKeptForm(this.keptId(answer), pristine(formOf(answer)));
    this.store.setState({ selected: answer, isCreating: false, ...form });
    this.around?.focusContent(choice);
  }

  create = (): void =>
    this.requestLeave(() => {
      const form = withKeptForm(this.keptId(null), pristine(emptyReference()));
      this.store.setState({ selected: null, isCreating: true, ...form });
      this.around?.focusContent(choose());
    });

  back = (): void => this.requestLeave(() => this.close());

  cancel = (): void => {
    if (this.dirty) this.store.setState(({ baseline }) => pristine(JSON.parse(baseline)));
  };

  private close(choice = choose()): void {
    this.store.setState({ selected: null, isCreating: false, ...pristine(emptyReference()) });
    this.around?.focusNewButton(choice);
  }

  edit = (change: Partial<ReferenceForm>): void =>
    this.store.setState(({ form }) => ({ form: { ...form, ...change } }));

  fail = (error: string): void => this.store.setState({ error });

  save = async (): Promise<boolean> => {
    const { form, selected } = this.state;
    if (!canSave(this.state)) {
      if (this.dirty && !this.saving) this.fail('references.saveFailed');
      return false;
    }
    const { workspacePath } = this;
    const choice = choose();
    const isSaved = await this.run('references.saveFailed', async () => {
      const saved = await window.lorewick.references.save({
        ...form,
        workspacePath,
        ...(selected && { id: selected.id }),
      });
      return () => {
        const { content, contentFormat, bookIds } = formOf(saved);
        const kept = { ...form, content, contentFormat, bookIds };
        this.store.setState({ selected: saved, isCreating: false, ...pristine(kept) });
      };
    });
    this.around?.focusContent(choice);
    return isSaved;
  };

  remove = async (): Promise<void> => {
    const { selected, isBusy } = this.state;
    if (!selected || isBusy || !this.around) return;
    const { t } = this.around;
    const isMeant = await ask(t('references.deleteConfirm'), t('common.delete'));
    if (!isMeant || this.state.selected?.id !== selected.id) return;
    const { workspacePath } = this;
    const choice = choose();
    await this.run('references.deleteFailed', async () => {
      await window.lorewick.references.delete({ workspacePath, id: selected.id });
      return () => this.close(choice);
    });
  };

  /** Runs a save or deletion, then reloads the list. Returns whether it succeeded. */
  private async run(failure: string, change: () => Promise<() => void>): Promise<boolean> {
    this.store.setState({ isBusy: true, error: '' });
    try {
      const finish = await change();
      finish();
      void this.list();
      return true;
    } catch {
      this.store.setState({ error: failure });
      return false;
    } finally {
      this.store.setState({ isBusy: false });
    }
  }
}
