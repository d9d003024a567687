import type { CharacterRecord } from '../../../shared/records';
import { getStoredLocale, type Translator } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { createStore } from '../../session/observable';
import { storyList } from '../../session/storyLists';
import type { ToastContextValue } from '../../ui/toasts';
import { downloadPrintableHtml, downloadStoryBible } from '../export/download';
import { buildStoryBibleExportBundle } from '../export/storyBibleBundle';
import { readStoryBibleCustomFieldDefinitions } from '../fields';
import { readPinnedEntities, togglePinnedCharacter } from '../pins';
import type { BrowseFilter, ProfileTab } from './CharacterProfile';
import type { CharactersWorkspaceProperties } from './CharactersWorkspace';
import {
  ALL_CHARACTERS,
  browseBy,
  CHARACTER_PAGE_SIZE,
  type CharacterBrowsing,
  characterScopeFromValue,
  isInScope,
  resolveCharacterInitialScope,
  startBrowsing,
} from './characterFilter';
import { buildCharacterSheetHtml, characterSheetFilename } from './characterSheet';
import type { CharacterDraftEditor } from './useCharacterWorkspaceDraft';
import type { useScrollRestoration } from './useScrollRestoration';

interface CharactersState {
  browsing: CharacterBrowsing;
  /** The character whose profile is shown; null for the list. */
  selectedId: string | null;
  /** The tab that the profile opens with. */
  tab: ProfileTab;
  /** The character whose editing begins as soon as its profile shows up-to-date data. */
  toEditId: string | null;
  isAdding: boolean;
  toDelete: CharacterRecord | null;
  pinnedIds: readonly string[];
}

const NOBODY = { selectedId: null, tab: 'profile', toEditId: null } as const;

/** The current state of the page, read anew for each action. */
export interface CharactersSurroundings
  extends Pick<
    CharactersWorkspaceProperties,
    'projectId' | 'activeBookId' | 'entryContext' | 'onEntityFocusHandled'
  > {
  bookIds: ReadonlySet<string>;
  draft: Pick<CharacterDraftEditor, 'begin' | 'requestLeave' | 'ownerId'>;
  scrollRestoration: Pick<ReturnType<typeof useScrollRestoration>, 'save' | 'returnTo'>;
  t: Translator;
  showToast: ToastContextValue['showToast'];
}

/** The state of the characters page, and the actions of its buttons and fields. */
export class CharactersScreen {
  readonly store = createStore<CharactersState>({
    ...NOBODY,
    browsing: startBrowsing(ALL_CHARACTERS),
    isAdding: false,
    toDelete: null,
    pinnedIds: [],
  });

  constructor(private readonly around: () => CharactersSurroundings) {}

  private get characters() {
    return storyList('character', this.around().projectId);
  }

  private find(id: string | null): CharacterRecord | undefined {
    return this.characters.records.find((character) => character.id === id);
  }

  private toast(key: string, tone: 'success' | 'error'): void {
    const { t, showToast } = this.around();
    showToast(t(`storyBible.${key}`), tone);
  }

  /**
   * Resets the book filter and the selection, when the page opens or its project or book changes. With the book, an
   * open dialog stays: a deletion may end, and leave no book, while the author is already writing there.
   */
  enter = (): void => {
    const { projectId, entryContext, activeBookId } = this.around();
    this.browse(resolveCharacterInitialScope(entryContext, activeBookId));
    this.store.setState({ ...NOBODY, pinnedIds: readPinnedEntities(projectId).characters });
  };

  browse = (change: Partial<CharacterBrowsing>): void =>
    this.store.setState(({ browsing }) => ({ browsing: browseBy(browsing, change) }));

  open = (id: string, edit = false): void => {
    const { draft, scrollRestoration } = this.around();
    const show = () => {
      scrollRestoration.save();
      this.store.setState({ selectedId: id, tab: 'profile', toEditId: edit ? id : null });
    };
    // Returning to the edited character isn't leaving it: `requestLeave` would discard the draft or ask about it.
    if (id === draft.ownerId) show();
    else draft.requestLeave(show);
  };

  close = (): void => this.store.setState(NOBODY);

  edit = (): void => this.store.setState(({ selectedId }) => ({ toEditId: selectedId }));

  /** Called once the profile shows up-to-date data. */
  beginDraft = (): void => {
    this.store.setState({ toEditId: null });
    this.around().draft.begin();
  };

  /** Opens the character that another page asks for. If it isn't in the list, it may be new: reloads the list first. */
  focus = async (id: string, tab: ProfileTab): Promise<void> => {
    if (!this.find(id)) {
      const choice = choose();
      await this.characters.reload();
      if (!choice.isLast()) return this.around().onEntityFocusHandled();
    }
    const { draft, onEntityFocusHandled } = this.around();
    draft.requestLeave(() => this.reveal(id, tab));
    onEntityFocusHandled();
  };

  /** Opens a profile. If the book filter would hide the character in the list, the filter is reset. */
  private reveal(id: string, tab: ProfileTab): void {
    const character = this.find(id);
    if (character && !isInScope(character, this.store.getState().browsing)) this.browse(ALL_CHARACTERS);
    this.store.setState({ ...NOBODY, ...(character && { selectedId: id, tab }) });
  }

  /** Returns to the list, filtered by the role, status or book of the character shown. */
  browseLike = (filter: BrowseFilter): void => {
    const { draft, scrollRestoration, bookIds } = this.around();
    draft.requestLeave(() => {
      const character = this.find(this.store.getState().selectedId);
      const { manuscriptId } = character ?? {};
      if (!character || (filter === 'book' && manuscriptId && !bookIds.has(manuscriptId))) return;
      const change: Record<BrowseFilter, Partial<CharacterBrowsing>> = {
        role: { role: character.role },
        status: { status: character.storyStatus },
        book: characterScopeFromValue(manuscriptId ?? 'workspace', bookIds),
      };
      this.browse({ ...change[filter], visibleCount: CHARACTER_PAGE_SIZE });
      scrollRestoration.returnTo(`select[name="${filter}"]`);
      this.close();
    });
  };

  togglePin = (id: string): void => {
    try {
      this.store.setState({ pinnedIds: togglePinnedCharacter(this.around().projectId, id).characters });
    } catch {
      this.toast('characters.pinFailed', 'error');
    }
  };

  add = (): void => this.store.setState({ isAdding: true });
  closeAdd = (): void => this.store.setState({ isAdding: false });

  handleCreated = ({ id }: CharacterRecord): void => {
    this.around().scrollRestoration.returnTo('header button:last-child');
    this.reveal(id, 'profile');
    this.closeAdd();
    this.toast('characters.created', 'success');
  };

  askDelete = (id: string): void =>
    this.around().draft.requestLeave(() => this.store.setState({ toDelete: this.find(id) ?? null }));
  cancelDelete = (): void => this.store.setState({ toDelete: null });

  handleDeleted = (left: CharacterRecord[]): void => {
    this.cancelDelete();
    this.close();
    this.characters.replace(left);
    storyList('link', this.around().projectId).outdate();
    this.toast('characters.deleted', 'success');
  };

  exportStory = (): void => {
    const locations = storyList('location', this.around().projectId);
    const bundle = buildStoryBibleExportBundle(this.characters.records, locations.records);
    downloadStoryBible(bundle);
    this.toast('exportImport.exported', 'success');
  };

  private isExporting = false;
  exportSheet = async (character: CharacterRecord, bookLabel: string): Promise<void> => {
    if (this.isExporting) return;
    this.isExporting = true;
    const { id: entityId, projectId, manuscriptId, name } = character;
    const field = { entityType: 'character', fieldKey: 'biography' } as const;
    const answer = await window.lorewick.entityRichText
      .resolve({ ...field, entityId, projectId, manuscriptId })
      .catch(() => null);
    this.isExporting = false;
    // Nothing is exported if the page now shows another character, or a newer version of this one.
    const shown = this.find(this.store.getState().selectedId);
    if (shown?.id !== entityId || shown.updatedAt !== character.updatedAt) return;
    const html = buildCharacterSheetHtml(character, {
      biography: answer?.resolution ?? null,
      bookLabel,
      customDefinitions: readStoryBibleCustomFieldDefinitions(projectId),
      locale: getStoredLocale(),
    });
    downloadPrintableHtml(html, characterSheetFilename(name));
  };
}
