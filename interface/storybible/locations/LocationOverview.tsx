import { ChevronRight, MapPin, PanelLeftOpen, Pencil, Pin, Trash2 } from 'lucide-react';
import { memo } from 'react';
import type { DocumentRecord, LocationRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, EmptyState, IconButton } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields';
import { useShownFromTop } from '../records/useShownFromTop';
import { StoryBibleGraphJump } from '../StoryBibleGraphJump';
import { LocationHierarchyNotice } from './LocationHierarchyNotice';
import styles from './LocationOverview.module.css';
import { LocationOverviewTabs } from './LocationOverviewTabs';
import type { LocationsTabProperties } from './LocationsTab';
import { LocationTypeIcon, locationTypeLabel } from './LocationType';
import { beginEdit, reviewHierarchyLocation } from './locationEditing';
import type { LocationsScreen, LocationsState } from './locationsScreen';
import { getLocationBreadcrumbParts } from './tree';
import type { LocationLists } from './useLocationLists';

interface OverviewProps extends LocationsTabProperties {
  screen: LocationsScreen;
  state: LocationsState;
  lists: LocationLists;
  manuscripts: readonly DocumentRecord[];
  isEditing: boolean;
}

export type SelectedLocationProps = OverviewProps & { location: LocationRecord };

/** The page of the selected location. */
export const LocationOverview = memo(function Overview(view: OverviewProps) {
  const t = useTranslation();
  const { screen, state, lists } = view;
  const location = lists.selectedLocation;
  const showExplorer = state.hierarchyCollapsed && (
    <IconButton
      icon={PanelLeftOpen}
      label={t('storyBible.locations.expandHierarchy')}
      onClick={() => screen.set({ hierarchyCollapsed: false })}
      className={styles.showExplorer}
    />
  );
  if (!location)
    return (
      <section className={styles.overview}>
        {showExplorer}
        <EmptyState icon={MapPin}>{t('storyBible.locations.selectLocation')}</EmptyState>
      </section>
    );
  return (
    <section aria-label={location.name} className={styles.overview}>
      {showExplorer}
      <Head {...view} location={location} />
      {!view.isEditing && (
        <LocationHierarchyNotice
          legacy
          proposal={{
            locationId: location.id,
            projectId: view.projectId,
            manuscriptId: location.manuscriptId,
            parentLocationId: location.parentLocationId,
          }}
          name={location.name}
          locations={lists.locations}
          books={view.manuscripts}
          onReview={(id, chooseParent) => reviewHierarchyLocation(screen, id, chooseParent)}
          onEdit={() => void beginEdit(screen, location.id)}
        />
      )}
      <LocationOverviewTabs {...view} location={location} />
    </section>
  );
});

function Head({ screen, state, lists, location, onOpenGraph }: SelectedLocationProps) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.locations.${key}`);
  const { id, name, color, description } = location;
  const head = useShownFromTop(id);
  const isPinned = state.pinnedIds.includes(id);
  const isOpening = state.running === 'openEdit';
  const breadcrumb = getLocationBreadcrumbParts(location, lists.scopedLocations);
  return (
    <header ref={head} className={styles.head}>
      <StoryBibleEntityAvatar
        {...{ name, color }}
        portraitMediaId={location.imageMediaId}
        mediaAssets={lists.mediaAssets}
        shape="rounded"
        size={112}
      />
      <div>
        <div className={styles.name}>
          <h2>{name}</h2>
          <span className={styles.type}>
            <LocationTypeIcon type={location.locationType} size={12} />
            {locationTypeLabel(t, location)}
          </span>
        </div>
        {breadcrumb.length > 1 && (
          <nav aria-label={t('nav.worldbuilding')} className={styles.breadcrumb}>
            {breadcrumb.map((part, index) => (
              <span key={part.id}>
                {index > 0 && <ChevronRight />}
                <button type="button" onClick={() => screen.revealLocation(part.id)}>
                  {part.name}
                </button>
              </span>
            ))}
          </nav>
        )}
        <p className={styles.description}>{description || t('storyBible.shared.notSet')}</p>
        <div className={styles.actions}>
          <StoryBibleGraphJump entityType="location" entityId={id} iconSize={16} onOpenGraph={onOpenGraph} />
          <IconButton
            size="large"
            icon={Pin}
            label={text(isPinned ? 'unpinAria' : 'pinAria')}
            pressed={isPinned}
            onClick={() => screen.togglePin(id)}
          />
          {/* Not `disabled`: the button would lose the focus, and the dialog couldn't return it there on closing. */}
          <Button icon={Pencil} aria-disabled={isOpening} onClick={() => void beginEdit(screen, id)}>
            {isOpening ? t('common.loading') : text('editLocation')}
          </Button>
          <IconButton
            size="large"
            icon={Trash2}
            label={text('deleteLocation')}
            onClick={() => screen.openDelete(id)}
          />
        </div>
      </div>
    </header>
  );
}
