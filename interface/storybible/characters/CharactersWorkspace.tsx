import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { CharacterRecord, LinkRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type {
  ConnectionSource,
  EntityPageProperties,
  EntryContext,
  Gets,
} from '../../session/pageProperties';
import { Button, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import { useToast } from '../../ui/toasts';
import { CharacterDraftLeaveDialog } from '../CharacterDraftLeaveDialog';
import { buildCharacterSheetHtml, characterSheetFilename } from '../export/characterSheet';
import { downloadPrintableHtml, downloadStoryBibleJson, storyBibleFilename } from '../export/download';
import { buildStoryBibleExportBundle } from '../export/storyBibleBundle';
import { readStoryBibleCustomFieldDefinitions } from '../fields';
import { readPinnedEntities, togglePinnedCharacter } from '../pins';
import { StoryBibleLoading } from '../StoryBibleLoading';
import { CharacterBrowser } from './CharacterBrowser';
import { CharacterDetail } from './CharacterDetail';
import { CharacterDialog } from './CharacterDialog';
import type { BrowseFilter, ProfileTab } from './CharacterProfile';
import {
  browseBy,
  CHARACTER_PAGE_SIZE,
  type CharacterBrowsing,
  characterScopeFromValue,
  filterCharacterWorkspace,
  getCharacterCreationBookId,
  NO_FILTERS,
  resolveCharacterInitialScope,
  startBrowsing,
} from './characterFilter';
import { DeleteCharacterDialog } from './DeleteCharacterDialog';
import { useCharacterLists } from './useCharacterLists';
import { useCharacterWorkspaceDraft } from './useCharacterWorkspaceDraft';
import { useListPlace } from './useListPlace';

export interface CharactersWorkspaceProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  activeBookId: string | null;
  entryContext: EntryContext;
  aiEnabled: boolean;
  focusCharacterTab?: string;
  entityLinksEnabled: boolean;
  onConnectionNavigate(type: string, id: string, character: ConnectionSource): void;
  onSelectionChanged(): void;
}

/** The people of a story: a list of them, and a page for each. */
export function CharactersWorkspace({
  projectId,
  activeBookId,
  entryContext,
  documents,
  aiEnabled,
  focusEntityId,
  focusCharacterTab,
  entityLinksEnabled,
  onEntityFocusHandled,
  onLinkNavigate,
  onOpenDocument,
  onConnectionNavigate,
  onSelectionChanged,
  onOpenGraph,
}: CharactersWorkspaceProperties) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.characters.${key}`);
  const { showToast } = useToast();
  const lists = useCharacterLists(projectId);
  const { characters, links = NO_LINKS, locations, mediaAssets, isFresh } = lists;

  const [browsing, setBrowsing] = useState(() =>
    startBrowsing(resolveCharacterInitialScope(entryContext, activeBookId)),
  );
  const [selection, setSelection] = useState<{ id: string | null; tab: ProfileTab }>(NOBODY);
  const [isAdding, setAdding] = useState(false);
  const [toDelete, setToDelete] = useState<CharacterRecord | null>(null);
  const [pinnedIds, setPinnedIds] = useState<readonly string[]>([]);

  // Coming from elsewhere means looking at something else.
  const entry = JSON.stringify([projectId, entryContext, activeBookId]);
  const [lastEntry, setLastEntry] = useState('');
  if (entry !== lastEntry) {
    setLastEntry(entry);
    setBrowsing((before) => browseBy(before, resolveCharacterInitialScope(entryContext, activeBookId)));
    setSelection(NOBODY);
    setAdding(false);
    setPinnedIds(readPinnedEntities(projectId).characters);
  }

  const books = useMemo(() => documents.filter(({ type }) => type === 'manuscript'), [documents]);
  const bookTitles = useMemo(() => new Map(books.map(({ id, title }) => [id, title])), [books]);
  const workspaceWide = t('storyBible.shared.workspaceWide');
  const bookLabel = useCallback(
    ({ manuscriptId }: CharacterRecord) => bookTitles.get(manuscriptId ?? '') ?? workspaceWide,
    [bookTitles, workspaceWide],
  );
  const { scope, selectedBookId } = browsing;
  const scoped = useMemo(
    () => filterCharacterWorkspace(characters, { scope, selectedBookId, ...NO_FILTERS, sort: 'name' }),
    [characters, scope, selectedBookId],
  );
  const selected = scoped.find(({ id }) => id === selection.id) ?? null;
  const selectedId = selected?.id ?? null;
  // Deleted, or moved to a book that is not shown.
  if (selection.id !== null && !selected && lists.isReady) setSelection(NOBODY);

  const draft = useCharacterWorkspaceDraft(selected, projectId, characters, (saved) => {
    if (saved.projectId === projectId) lists.keep(saved);
    showToast(text('updated'), 'success');
  });
  const { requestLeave, begin, ownerId } = draft;

  const [toEdit, setToEdit] = useState<string | null>(null);
  useEffect(() => {
    if (selectedId === null || selectedId !== toEdit || !isFresh) return;
    setToEdit(null);
    begin();
  }, [selectedId, toEdit, isFresh, begin]);

  const place = useListPlace(selectedId);
  const { leave: leaveList } = place;
  const open = useCallback(
    (id: string, edit = false) => {
      const show = () => {
        leaveList();
        setToEdit(edit ? id : null);
        setSelection({ id, tab: 'profile' });
      };
      // The way back to a draft that lost its page needs no leave: it would cost the draft.
      if (id === ownerId) show();
      else requestLeave(show);
    },
    [requestLeave, ownerId, leaveList],
  );
  const close = () => {
    setToEdit(null);
    setSelection(NOBODY);
  };

  useEffect(() => {
    onSelectionChanged();
  }, [selectedId, selected?.manuscriptId, projectId]);

  useFocusRequest({ focusEntityId, focusCharacterTab, scoped, lists }, (id, tab) =>
    requestLeave(() => {
      setToEdit(null);
      setSelection({ id, tab });
      onEntityFocusHandled();
    }),
  );

  /** Back to the list, narrowed to what the character has in common with others. */
  const browseCharacterFilter = (filter: BrowseFilter) =>
    requestLeave(() => {
      const character = lists.latestCharacters().find(({ id }) => id === selectedId);
      const { manuscriptId } = character ?? {};
      if (!character || (filter === 'book' && manuscriptId && !bookTitles.has(manuscriptId))) return;
      const change: Record<BrowseFilter, Partial<CharacterBrowsing>> = {
        role: { role: character.role },
        status: { status: character.storyStatus },
        book: characterScopeFromValue(manuscriptId ?? 'workspace', new Set(bookTitles.keys())),
      };
      setBrowsing((before) => browseBy(before, { ...change[filter], visibleCount: CHARACTER_PAGE_SIZE }));
      place.returnTo(`select[name="${filter}"]`);
      close();
    });

  const togglePin = (id: string) => {
    try {
      setPinnedIds(togglePinnedCharacter(projectId, id).characters);
    } catch {
      showToast(text('pinFailed'), 'error');
    }
  };

  const exportStory = () => {
    const bundle = buildStoryBibleExportBundle(characters, locations);
    downloadStoryBibleJson(bundle, storyBibleFilename(bundle));
    showToast(t('storyBible.exportImport.exported'), 'success');
  };

  const shown = useRef(selected);
  useLayoutEffect(() => {
    shown.current = selected;
  });
  const isExporting = useRef(false);
  async function exportSheet(character: CharacterRecord) {
    if (isExporting.current) return;
    isExporting.current = true;
    const { id: entityId, manuscriptId, name } = character;
    const field = { entityType: 'character', fieldKey: 'biography' } as const;
    const answer = await window.lorewick.entityRichText
      .resolve({ ...field, entityId, projectId, manuscriptId })
      .catch(() => null);
    isExporting.current = false;
    // Meanwhile the page may show somebody else, or a newer record.
    if (shown.current !== character) return;
    const html = buildCharacterSheetHtml(character, {
      biography: answer?.resolution ?? null,
      bookLabel: bookLabel(character),
      customDefinitions: readStoryBibleCustomFieldDefinitions(projectId),
      translate: t,
    });
    downloadPrintableHtml(html, characterSheetFilename(name));
  }

  const browser = useRef({ exportStory });
  browser.current = { exportStory };
  const browse = useCallback(
    (change: Partial<CharacterBrowsing>) => setBrowsing((before) => browseBy(before, change)),
    [],
  );
  const add = useCallback(() => setAdding(true), []);
  const exportList = useCallback(() => browser.current.exportStory(), []);

  if (lists.hasFailed)
    return (
      <div className={page.content}>
        <StatusCallout variant="error">
          {t('common.error')} <Button onClick={() => void lists.reload()}>{t('nav.retryLoad')}</Button>
        </StatusCallout>
      </div>
    );
  if (!lists.isReady) return <StoryBibleLoading label={t('storyBible.loading.characters')} />;
  return (
    <>
      <div ref={place.list} className={page.content} hidden={selected !== null}>
        {draft.editing && draft.error && <StatusCallout variant="error">{draft.error}</StatusCallout>}
        <CharacterBrowser
          {...{ characters, scoped, mediaAssets, documents, books, bookLabel, pinnedIds, selectedId }}
          links={lists.links}
          browsing={browsing}
          onBrowse={browse}
          onOpen={open}
          onAdd={add}
          onExport={exportList}
        />
      </div>
      {selected && (
        <div className={page.content} style={{ paddingTop: 0 }}>
          <CharacterDetail
            key={selected.id}
            character={selected}
            editor={draft}
            initialTab={selection.tab}
            bookLabel={bookLabel(selected)}
            pinned={pinnedIds.includes(selected.id)}
            {...{ links, characters, locations, documents, mediaAssets, entityLinksEnabled }}
            onLinksChanged={lists.refreshLinks}
            onBrowseFilter={browseCharacterFilter}
            onEdit={() => setToEdit(selected.id)}
            onTogglePin={() => togglePin(selected.id)}
            onExport={() => void exportSheet(selected)}
            onClose={() => requestLeave(close)}
            onDelete={() =>
              requestLeave(() =>
                setToDelete(lists.latestCharacters().find(({ id }) => id === selected.id) ?? null),
              )
            }
            onLinkNavigate={(type, id) =>
              onConnectionNavigate ? onConnectionNavigate(type, id, selected) : void onLinkNavigate(type, id)
            }
            onOpenDocument={onOpenDocument}
            onOpenGraph={onOpenGraph}
          />
        </div>
      )}
      {toDelete && (
        <DeleteCharacterDialog
          character={toDelete}
          links={links}
          onCancel={() => setToDelete(null)}
          onDeleted={(left) => {
            setToDelete(null);
            close();
            lists.replaceCharacters(left);
            void lists.refreshLinks();
            showToast(text('deleted'), 'success');
          }}
        />
      )}
      {draft.pending && (
        <CharacterDraftLeaveDialog
          busy={draft.saving}
          error={draft.error}
          onSave={() => void draft.saveAndLeave()}
          onDiscard={draft.discardAndLeave}
          onStay={draft.stay}
        />
      )}
      <CharacterDialog
        state={isAdding ? 'add' : 'closed'}
        defaultBookId={getCharacterCreationBookId(browsing)}
        {...{ projectId, books, documents, locations, mediaAssets, aiEnabled }}
        allCharacters={characters}
        onClose={() => setAdding(false)}
        onSaved={async (character) => {
          lists.keep(character);
          place.returnTo('header button:last-child');
          setSelection({ id: character.id, tab: 'profile' });
          setAdding(false);
          showToast(text('created'), 'success');
          await lists.reload();
        }}
      />
    </>
  );
}

const NO_LINKS: readonly LinkRecord[] = [];
const NOBODY = { id: null, tab: 'profile' } as const;

/**
 * Shows the character that another page asked for. One that the list does not know may have been made a moment ago,
 * so the list is read once more before the answer is that it isn't here.
 */
function useFocusRequest(
  {
    focusEntityId,
    focusCharacterTab,
    scoped,
    lists,
  }: Pick<CharactersWorkspaceProperties, 'focusEntityId' | 'focusCharacterTab'> & {
    scoped: readonly CharacterRecord[];
    lists: ReturnType<typeof useCharacterLists>;
  },
  show: (id: string | null, tab: ProfileTab) => void,
): void {
  const sought = useRef<string | null>(null);
  const [foundOutId, setFoundOutId] = useState<string | null>(null);
  const { isFresh } = lists;
  useEffect(() => {
    if (!focusEntityId || !isFresh) return;
    const isKnown = lists.latestCharacters().some(({ id }) => id === focusEntityId);
    if (!isKnown && sought.current !== focusEntityId) {
      sought.current = focusEntityId;
      void lists.reload().then(() => setFoundOutId(focusEntityId));
    }
    if (!isKnown && foundOutId !== focusEntityId) return;
    const isInScope = scoped.some(({ id }) => id === focusEntityId);
    show(isInScope ? focusEntityId : null, focusCharacterTab === 'connections' ? 'connections' : 'profile');
  }, [focusEntityId, focusCharacterTab, isFresh, scoped, foundOutId]);
}
