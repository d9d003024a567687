import { CalendarDays, Layers, LayoutGrid, List as ListIcon, Plus, Signpost, Trash2 } from 'lucide-react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { LocationRecord } from '../../../shared/records';
import { nounFor, useTranslation } from '../../i18n';
import { Button, EmptyState, IconButton, SegmentedControl, Tabs } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields';
import { LinksPanel } from '../links';
import { TagAssignmentField } from '../tags';
import { EntityAppearsIn } from './EntityAppearsIn';
import { EntityLocationCast, EntityLocationTravel } from './EntityRelations';
import type { SelectedLocationProps } from './LocationOverview';
import styles from './LocationOverview.module.css';
import { locationTypeLabel } from './LocationType';
import { aliasesText } from './locationForm';
import type { OverviewTab } from './locationsScreen';
import { countLocationDescendants, getImmediateLocationChildren } from './tree';

/** The events that happen at the location or that its record lists, as far as they belong to the same book. */
const eventsAt = ({ lists, location }: SelectedLocationProps) =>
  lists.timelineEvents.filter(
    ({ id, manuscriptId, primaryLocationId }) =>
      manuscriptId === location.manuscriptId &&
      (primaryLocationId === location.id || location.timelineEventIds.includes(id)),
  );

function Children({ screen, state, lists, location }: SelectedLocationProps) {
  const t = useTranslation();
  const text = (key: string, params?: { count: number }) => t(`storyBible.locations.${key}`, params);
  const { scopedLocations } = lists;
  const children = getImmediateLocationChildren(location.id, scopedLocations);
  const nested = countLocationDescendants(location.id, scopedLocations);
  const describe = (child: LocationRecord): string => {
    const count = countLocationDescendants(child.id, scopedLocations);
    const below = `${count} ${nounFor(count, text('subLocations').toLocaleLowerCase())}`;
    return [locationTypeLabel(t, child), ...(count > 0 ? [below] : [])].join(' · ');
  };
  return (
    <>
      <div className={styles.childrenHead}>
        <div>
          <h3>{text('subLocations')}</h3>
          <p className="meta">
            {text('immediateChildCount', { count: children.length })} ·{' '}
            {text('descendantCount', { count: nested })}
          </p>
        </div>
        <SegmentedControl
          iconsOnly
          label={text('subLocations')}
          value={state.childView}
          options={[
            { value: 'grid', label: t('storyBible.viewModes.grid'), icon: LayoutGrid },
            { value: 'list', label: t('storyBible.viewModes.list'), icon: ListIcon },
          ]}
          onChange={(childView) => screen.set({ childView })}
        />
        <Button icon={Plus} onClick={() => screen.openCreate(location.id)}>
          {text('addSubLocation')}
        </Button>
      </div>
      {children.length === 0 && <EmptyState icon={Layers}>{text('noSubLocations')}</EmptyState>}
      <ul className={state.childView === 'grid' ? styles.grid : styles.list}>
        {children.map((child) => (
          <li key={child.id} className={styles.card}>
            <button type="button" onClick={() => screen.revealLocation(child.id)}>
              <StoryBibleEntityAvatar
                name={child.name}
                color={child.color}
                portraitMediaId={child.imageMediaId}
                mediaAssets={lists.mediaAssets}
                shape="rounded"
                size={40}
              />
              <span>
                <b>{child.name}</b>
                <small>{describe(child)}</small>
              </span>
            </button>
            <IconButton
              size="small"
              icon={Trash2}
              label={`${text('deleteLocation')}: ${child.name}`}
              data-tooltip={text('deleteLocation')}
              onClick={() => screen.openDelete(child.id)}
            />
          </li>
        ))}
      </ul>
    </>
  );
}

function OverviewField({ label, value }: { label: string; value?: string }) {
  const t = useTranslation();
  const isEmpty = !value?.trim();
  return (
    <section className={styles.field}>
      <h3 className="caps">{label}</h3>
      <p data-empty={isEmpty || undefined}>{isEmpty ? t('storyBible.shared.notSet') : value}</p>
    </section>
  );
}

function Details({ location, projectId }: SelectedLocationProps) {
  const t = useTranslation();
  return (
    <div className={styles.fields}>
      <OverviewField label={t('storyBible.shared.description')} value={location.description} />
      <OverviewField label={t('storyBible.sections.atmosphere')} value={location.atmosphere} />
      <OverviewField label={t('storyBible.sections.rules')} value={location.rules} />
      <OverviewField label={t('storyBible.locations.aliases')} value={aliasesText(location)} />
      <TagAssignmentField
        key={`${location.id} ${location.updatedAt}`}
        readOnly
        owner={{ projectId, entityType: 'location', entityId: location.id }}
      />
    </div>
  );
}

const People = ({ lists, location, projectId, onLinkNavigate }: SelectedLocationProps) => (
  <EntityLocationCast
    projectId={projectId}
    locationId={location.id}
    characters={lists.characters.filter(({ manuscriptId }) => manuscriptId === location.manuscriptId)}
    onNavigate={onLinkNavigate}
  />
);

function Events(view: SelectedLocationProps) {
  const t = useTranslation();
  const events = eventsAt(view);
  if (events.length === 0)
    return <EmptyState icon={Signpost}>{t('storyBible.locations.noEvents')}</EmptyState>;
  return (
    <ul className={styles.events}>
      {events.map(({ id, title, eventDate }) => (
        <li key={id}>
          <CalendarDays />
          <div>
            {title}
            <p className="meta">{eventDate || t('storyBible.shared.noDateSet')}</p>
          </div>
        </li>
      ))}
    </ul>
  );
}

function StoryLinks({
  location,
  lists,
  documents,
  projectId,
  entityLinksEnabled,
  onOpenDocument,
  onLinkNavigate,
}: SelectedLocationProps) {
  const { id, manuscriptId } = location;
  const inBook = documents.filter((document) => resolveManuscriptId(document, documents) === manuscriptId);
  return (
    <div className={styles.links}>
      <EntityAppearsIn
        {...{ projectId, onOpenDocument }}
        entityType="location"
        entityId={id}
        documents={inBook}
      />
      <EntityLocationTravel
        projectId={projectId}
        locationId={id}
        locations={lists.scopedLocations}
        onNavigate={onLinkNavigate}
      />
      {entityLinksEnabled && (
        <LinksPanel
          workspaceProjectId={projectId}
          entityType="location"
          entityId={id}
          documents={inBook}
          scopeManuscriptId={manuscriptId}
          onNavigate={onLinkNavigate}
        />
      )}
    </div>
  );
}

const TABS: Record<OverviewTab, (view: SelectedLocationProps) => React.ReactNode> = {
  children: Children,
  details: Details,
  people: People,
  events: Events,
  links: StoryLinks,
};

/** The tabs of a location: its sub-locations, texts, characters, events and links. */
export function LocationOverviewTabs(view: SelectedLocationProps) {
  const t = useTranslation();
  const { screen, state, lists, location } = view;
  const text = (key: string) => t(`storyBible.locations.${key}`);
  const childCount = getImmediateLocationChildren(location.id, lists.scopedLocations).length;
  const Tab = TABS[state.overviewTab];
  return (
    <Tabs
      label={text('details')}
      value={state.overviewTab}
      tabs={[
        { value: 'children', label: text('subLocations'), count: childCount },
        { value: 'details', label: text('details') },
        { value: 'people', label: text('people') },
        { value: 'events', label: text('events'), count: eventsAt(view).length },
        { value: 'links', label: text('links') },
      ]}
      onChange={screen.showTab}
      className={styles.tabs}
    >
      <Tab key={location.id} {...view} />
    </Tabs>
  );
}
