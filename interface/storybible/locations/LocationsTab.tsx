import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import type { EntityPageProperties, EntryContext, Gets } from '../../session/pageProperties';
import { Button, Dialog } from '../../ui';
import { useToast } from '../../ui/toasts';
import { DraftLeaveDialog } from '../DraftLeaveDialog';
import { StoryBibleLoading } from '../StoryBibleLoading';
import { DeleteLocationDialog } from './DeleteLocationDialog';
import { LocationDialog } from './LocationDialog';
import { LocationEditPane } from './LocationEditPane';
import { LocationExplorer } from './LocationExplorer';
import { LocationOverview } from './LocationOverview';
import styles from './LocationsTab.module.css';
import { confirmDrop } from './locationDragging';
import { locationErrorText } from './locationErrors';
import { LocationsScreen, type Surroundings } from './locationsScreen';
import { countImmediateChildren, locationIndex, resolveLocationCreateScope } from './tree';
import { type LocationLists, useLocationLists } from './useLocationLists';
import { useLocationWorkspaceDraft } from './useLocationWorkspaceDraft';

export interface LocationsTabProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  /** "" if no workspace is open. */
  workspacePath: string;
  activeBookId: string | null;
  entryContext: EntryContext;
  entityLinksEnabled: boolean;
}

/** The locations page: the tree on the left, the selected location on the right. */
export function LocationsTab(properties: LocationsTabProperties) {
  const { projectId, workspacePath, activeBookId, entryContext, documents } = properties;
  const t = useTranslation();
  const { showToast } = useToast();
  const surroundings = useRef<Surroundings>(null as unknown as Surroundings);
  const [screen] = useState(() => new LocationsScreen(() => surroundings.current));
  const state = useStore(screen.store, (shown) => shown);
  const session = useLocationWorkspaceDraft(
    { workspacePath, projectId },
    screen.handleSaved,
    screen.isBusy,
    screen.validate,
  );
  useLayoutEffect(() => {
    surroundings.current = { projectId, workspacePath, activeBookId, entryContext, session, t, showToast };
  });
  const { lists, isLoading, hasFailed, reload } = useLocationLists(projectId, state);
  const manuscripts = useMemo(() => documents.filter(({ type }) => type === 'manuscript'), [documents]);

  useEffect(() => {
    if (hasFailed) screen.toast('storyBible.locations.loadFailed', 'error');
  }, [screen, hasFailed]);
  useLayoutEffect(screen.enter, [screen, activeBookId, entryContext, projectId]);
  useSelection(screen, lists, state.selectedId);
  useFocusRequest(screen, lists, properties);

  if (isLoading) return <StoryBibleLoading label={t('storyBible.loading.locations')} />;
  const { draft } = session;
  const withBooks = entryContext === 'global';
  const shared = { screen, state, lists, manuscripts };
  const known = locationIndex(lists.locations);
  const deleted = known.get(state.deleteLocationId ?? '');
  const parent = known.get(state.addDialog.parentId ?? '');
  return (
    <div className={styles.area}>
      <div className={styles.panes} data-collapsed={state.hierarchyCollapsed || undefined}>
        {!state.hierarchyCollapsed && (
          <LocationExplorer
            {...shared}
            {...{ withBooks }}
            onRetry={hasFailed ? reload : undefined}
            isEditing={draft !== null}
          />
        )}
        <LocationOverview {...properties} {...shared} isEditing={draft !== null} />
      </div>

      {draft && <LocationEditPane {...shared} {...{ session, draft, projectId, withBooks }} />}
      <LocationDialog
        open={state.addDialog.open}
        projectId={projectId}
        // A sub-location needs its parent's book, and the page of one book may show the locations of all books too.
        fixedManuscriptId={withBooks ? undefined : parent ? parent.manuscriptId : activeBookId}
        defaultManuscriptId={resolveLocationCreateScope(
          state.bookFilter,
          lists.selectedLocation?.manuscriptId ?? null,
        )}
        defaultParentId={state.addDialog.parentId}
        locations={lists.locations}
        manuscripts={manuscripts}
        mediaAssets={lists.mediaAssets}
        onBusyChange={screen.setCreating}
        onClose={screen.closeCreate}
        onCreated={screen.handleCreated}
      />
      <DeleteLocationDialog
        open={deleted !== undefined}
        location={deleted}
        childCount={deleted ? countImmediateChildren(deleted.id, lists.locations) : 0}
        onClose={screen.closeDelete}
        onDelete={screen.handleDelete}
      />
      <DropQuestion {...shared} />
      {session.pending && (
        <DraftLeaveDialog
          entity="locations"
          busy={session.saving}
          // No message for this error: the dialog's own text says that there are unsaved changes.
          error={session.error === 'LOCATION_UNSAVED' ? '' : locationErrorText(t, session.error)}
          onSave={() => void session.saveAndLeave()}
          onDiscard={session.discardAndLeave}
          onStay={session.stay}
        />
      )}
    </div>
  );
}

/** Selects the first row whenever no location is selected. */
function useSelection(screen: LocationsScreen, lists: LocationLists, selectedId: string | null): void {
  const { selectedLocation, displayedRows } = lists;
  const firstId = displayedRows[0]?.location.id ?? null;
  const isSelected = selectedLocation !== undefined;
  useLayoutEffect(() => {
    if (!isSelected && selectedId !== firstId) screen.set({ selectedId: firstId });
  }, [screen, isSelected, selectedId, firstId]);
}

/** Selects the location that another page opens. If it is new, this waits until the reloaded list contains it. */
function useFocusRequest(
  screen: LocationsScreen,
  { locations }: LocationLists,
  { focusEntityId, onEntityFocusHandled }: LocationsTabProperties,
): void {
  const isHere = focusEntityId !== null && locationIndex(locations).has(focusEntityId);
  useEffect(() => {
    if (!isHere || !focusEntityId) return;
    screen.revealLocation(focusEntityId);
    onEntityFocusHandled();
  }, [screen, isHere, focusEntityId]);
}

/** Asks before a dropped location moves to another book, because all its sub-locations move too. */
function DropQuestion({
  screen,
  state: { pendingDrop },
  manuscripts,
}: {
  screen: LocationsScreen;
  state: LocationsScreen['state'];
  manuscripts: readonly { id: string; title: string }[];
}) {
  const t = useTranslation();
  if (!pendingDrop) return null;
  const { manuscriptId, descendantCount } = pendingDrop;
  const book = manuscripts.find(({ id }) => id === manuscriptId)?.title;
  return (
    <Dialog
      title={t('storyBible.locations.scopeSubtreeTitle')}
      line={t('storyBible.locations.scopeSubtreeMessage', {
        count: descendantCount,
        book: book ?? t('storyBible.shared.workspaceWide'),
      })}
      layer="confirm"
      actions={
        <>
          <Button tone="plain" size="large" autoFocus onClick={() => screen.set({ pendingDrop: null })}>
            {t('common.cancel')}
          </Button>
          <Button tone="accent" size="large" onClick={() => confirmDrop(screen)}>
            {t('storyBible.locations.moveAll')}
          </Button>
        </>
      }
    />
  );
}
