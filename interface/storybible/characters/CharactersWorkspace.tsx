/*
 * Puts the characters page together from the lists loaded for the project, a screen object that
 * lives as long as the page is mounted, and the draft of the profile being edited. State flows
 * from the screen's store into each render; the other way, a layout effect writes the current
 * properties and the draft into a ref, which the screen reads through a function. Further effects
 * tell the screen about a changed project, book or entry, and start editing or focusing once the
 * lists are fresh. The list and the profile take turns on the page, with the dialogs rendered
 * beside them.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { LinkRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import type {
  ConnectionSource,
  EntityPageProperties,
  EntryContext,
  Gets,
} from '../../session/pageProperties';
import { Button, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import { useToast } from '../../ui/toasts';
import { DraftLeaveDialog } from '../DraftLeaveDialog';
import { useBookNames } from '../fields';
import { StoryBibleLoading } from '../StoryBibleLoading';
import { CharacterBrowser } from './CharacterBrowser';
import { CharacterDetail } from './CharacterDetail';
import { CharacterDialog } from './CharacterDialog';
import { filterCharacterWorkspace, getCharacterCreationBookId, NO_FILTERS } from './characterFilter';
import { CharactersScreen, type CharactersSurroundings } from './charactersScreen';
import { DeleteCharacterDialog } from './DeleteCharacterDialog';
import { useCharacterLists } from './useCharacterLists';
import { useCharacterWorkspaceDraft } from './useCharacterWorkspaceDraft';
import { useScrollRestoration } from './useScrollRestoration';

export interface CharactersWorkspaceProperties
  extends EntityPageProperties,
    Gets<'onOpenDocument' | 'onOpenGraph'> {
  activeBookId: string | null;
  entryContext: EntryContext;
  aiEnabled: boolean;
  /**
   * Only "connections" is told apart; any other value, or none, opens the profile tab.
   */
  focusCharacterTab?: string;
  entityLinksEnabled: boolean;
  onConnectionNavigate(type: string, id: string, character: ConnectionSource): void;
  /**
   * Called after mounting and whenever the selected character, its book or the project changes.
   */
  onSelectionChanged(): void;
}

/** The characters page: a list, and a profile for each character. */
export function CharactersWorkspace(properties: CharactersWorkspaceProperties) {
  const { projectId, activeBookId, entryContext, documents, focusEntityId, onEntityFocusHandled } =
    properties;
  const t = useTranslation();
  const { showToast } = useToast();
  const lists = useCharacterLists(projectId);
  const { characters, links = NO_LINKS, locations, mediaAssets, isFresh } = lists;
  // Null until the layout effect below has run for the first time. The cast hides this from the
  // type, so nothing may read the surroundings during the first render.
  const surroundings = useRef<CharactersSurroundings>(null as unknown as CharactersSurroundings);
  // The initializer runs once per mount. Handing over a function instead of a value lets the
  // screen look up the latest surroundings rather than those of the first render.
  const [screen] = useState(() => new CharactersScreen(() => surroundings.current));
  const state = useStore(screen.store, (shown) => shown);
  const { browsing, pinnedIds, toDelete, toEditId } = state;

  const books = useMemo(() => documents.filter(({ type }) => type === 'manuscript'), [documents]);
  const bookName = useBookNames(books);
  const { scope, selectedBookId } = browsing;
  const scoped = useMemo(
    () => filterCharacterWorkspace(characters, { scope, selectedBookId, ...NO_FILTERS, sort: 'name' }),
    [characters, scope, selectedBookId],
  );
  // Looked up in the loaded list, so an id that is no longer there, say after a deletion, counts
  // as no selection and brings the list back.
  const selected = characters.find(({ id }) => id === state.selectedId) ?? null;
  const selectedId = selected?.id ?? null;

  const draft = useCharacterWorkspaceDraft(selected, projectId, characters, () =>
    showToast(t('storyBible.characters.updated'), 'success'),
  );
  const scrollRestoration = useScrollRestoration(selectedId);
  // Has no dependency list, so it runs after every commit. It must stay above the other effects:
  // they run in the order written, and the screen methods they call should find the current values
  // here.
  useLayoutEffect(() => {
    const bookIds = new Set(books.map(({ id }) => id));
    const page = { projectId, activeBookId, entryContext, onEntityFocusHandled };
    surroundings.current = { ...page, bookIds, draft, scrollRestoration, t, showToast };
  });
  useLayoutEffect(screen.enter, [screen, projectId, activeBookId, entryContext]);
  // Leaves out the book and the entry context, unlike the effect above: here only mounting and a
  // change of project close the add dialog.
  useLayoutEffect(screen.closeAdd, [screen, projectId]);

  // Waits until the character to edit is also the one selected and the lists are fresh, so that a
  // draft doesn't start from an outdated record.
  useEffect(() => {
    if (isFresh && selectedId !== null && selectedId === toEditId) screen.beginDraft();
  }, [screen, isFresh, selectedId, toEditId]);
  // The record's book is among the dependencies, so a character that moves to another book is
  // reported although the selection stays the same.
  useEffect(() => {
    properties.onSelectionChanged();
  }, [selectedId, selected?.manuscriptId, projectId]);
  const focusTab = properties.focusCharacterTab === 'connections' ? 'connections' : 'profile';
  useEffect(() => {
    if (isFresh && focusEntityId) void screen.focus(focusEntityId, focusTab);
  }, [screen, isFresh, focusEntityId, focusTab]);

  // Not while a character is being added: that would close the dialog, and what was typed there would be lost.
  if (lists.hasFailed && !state.isAdding)
    return (
      <div className={page.content}>
        <StatusCallout variant="error">
          {t('common.error')} <Button onClick={() => void lists.reload()}>{t('nav.retryLoad')}</Button>
        </StatusCallout>
      </div>
    );
  // Comes after the check for a failure, which would otherwise be hidden behind the loading line.
  if (!lists.isReady) return <StoryBibleLoading label={t('storyBible.loading.characters')} />;
  // The list is hidden, not removed, while a profile is open, so its components keep their state
  // and the scroll restoration keeps its element. The profile is keyed by id instead, so another
  // character starts with fresh state.
  return (
    <>
      <div ref={scrollRestoration.list} className={page.content} hidden={selected !== null}>
        {draft.editing && draft.error && <StatusCallout variant="error">{draft.error}</StatusCallout>}
        <CharacterBrowser
          {...{ screen, characters, scoped, mediaAssets, documents, books, bookName, pinnedIds, selectedId }}
          links={lists.links}
          browsing={browsing}
        />
      </div>
      {selected && (
        <div className={page.content} style={{ paddingTop: 0 }}>
          <CharacterDetail
            key={selected.id}
            {...{ screen, links, characters, locations, mediaAssets, documents }}
            entityLinksEnabled={properties.entityLinksEnabled}
            onConnectionNavigate={properties.onConnectionNavigate}
            onOpenDocument={properties.onOpenDocument}
            onOpenGraph={properties.onOpenGraph}
            character={selected}
            editor={draft}
            initialTab={state.tab}
            bookLabel={bookName(selected)}
            pinned={pinnedIds.includes(selected.id)}
          />
        </div>
      )}
      {toDelete && (
        <DeleteCharacterDialog
          character={toDelete}
          links={links}
          onCancel={screen.cancelDelete}
          onDeleted={screen.handleDeleted}
        />
      )}
      {draft.pending && (
        <DraftLeaveDialog
          busy={draft.saving}
          error={draft.error}
          onSave={() => void draft.saveAndLeave()}
          onDiscard={draft.discardAndLeave}
          onStay={draft.stay}
        />
      )}
      {state.isAdding && (
        <CharacterDialog
          defaultBookId={getCharacterCreationBookId(browsing)}
          {...{ projectId, books, documents, locations, mediaAssets }}
          aiEnabled={properties.aiEnabled}
          allCharacters={characters}
          onClose={screen.closeAdd}
          onSaved={screen.handleCreated}
        />
      )}
    </>
  );
}

/**
 * One shared array keeps the identity of `links` stable between renders while none are loaded; a
 * literal as the default would be a new array each time.
 */
const NO_LINKS: LinkRecord[] = [];
