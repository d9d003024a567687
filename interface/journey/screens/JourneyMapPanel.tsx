/*
 * Draws the journey map: a header with the overall progress, the filter controls and one path per
 * region of the catalogue. Filters and selection live in the context behind `useJourneyMap`, so
 * the controls change them there and the regions receive the new values from the panel. An effect
 * makes sure that a milestone is selected when there is a suitable one, which gives
 * `JourneyMapAssistantPanel` something to describe.
 */
import {
  Award,
  BookOpen,
  Clock,
  Flame,
  LayoutGrid,
  type LucideIcon,
  Map as MapIcon,
  PenLine,
  Sparkles,
} from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useLocale } from '../../i18n';
import { Chip, Fold, ProgressBar } from '../../ui';
import { JOURNEY_MAP_REGIONS } from '../catalogue';
import { useAuthorJourney, useJourneyMap } from '../context';
import {
  getMapNodeVisualState,
  getMapProgress,
  isOnMap,
  MAP_PATH_FILTERS,
  MAP_STATUS_FILTERS,
  type MapPathFilter,
} from '../mapRules';
import styles from './JourneyMapPanel.module.css';
import { MapRegionPath } from './MapRegionPath';

/**
 * The `Record` type requires an icon for each path filter, so a new filter doesn't compile without
 * one. Lucide's `Map` is imported as `MapIcon` because the built-in `Map` is needed below.
 */
const PATH_ICONS: Record<MapPathFilter, LucideIcon> = {
  all: LayoutGrid,
  writing: PenLine,
  consistency: Flame,
  project: MapIcon,
  chapters: BookOpen,
  finisher: Award,
  sessions: Clock,
  achievements: Sparkles,
};

/** The milestones as winding paths through five regions. `JourneyMapAssistantPanel` describes the selected one. */
export function JourneyMapPanel() {
  const { t } = useLocale();
  const { milestones, nearUnlock } = useAuthorJourney();
  const { pathFilter, statusFilter, selectedNodeId, setSelectedNodeId } = useJourneyMap();
  // The effect below depends on this map. Without the memo it would be a new object on each render
  // and the effect would run each time.
  const milestoneById = useMemo(
    () => new Map(milestones.map((milestone) => [milestone.definition.id, milestone])),
    [milestones],
  );
  const { unlocked, total } = getMapProgress(milestones);

  // Runs again whenever the selection or the milestones change. Clearing the selection therefore
  // leads to a new choice at once, as long as there is a candidate.
  useEffect(() => {
    // A selection that still exists is kept, even after its milestone was unlocked or when a
    // filter is active.
    if (selectedNodeId !== null && milestoneById.has(selectedNodeId)) return;
    // Takes the first milestone in list order that is on the map and can be worked on. The filters
    // play no part, so the choice may be one that the current filter doesn't match.
    const next = milestones.find(
      (milestone) =>
        isOnMap(milestone.definition.id) &&
        ['inProgress', 'available'].includes(getMapNodeVisualState(milestone)),
    );
    // If the map has no such milestone, the first of `nearUnlock` is used, and null if that list
    // is empty too.
    setSelectedNodeId(next?.definition.id ?? nearUnlock[0]?.milestoneId ?? null);
  }, [milestones, milestoneById, nearUnlock, selectedNodeId, setSelectedNodeId]);

  return (
    <div className={styles.map}>
      <header className={styles.head}>
        <div>
          <h2>{t('authorJourney.journeyPage.mapTitle')}</h2>
          <p className="meta">{t('authorJourney.map.howItWorks')}</p>
        </div>
        <div className={styles.reached}>
          <p className="caps">{t('authorJourney.map.progressTitle')}</p>
          <p className="number">{t('authorJourney.map.heroProgress', { unlocked, total })}</p>
        </div>
        <ProgressBar label={t('authorJourney.map.progressTitle')} value={unlocked} max={total} isGoal />
      </header>
      <Controls />
      {JOURNEY_MAP_REGIONS.map((region, regionIndex) => (
        <MapRegionPath
          key={region.id}
          {...{ region, regionIndex, milestones, milestoneById, pathFilter, statusFilter, selectedNodeId }}
          onSelectNode={setSelectedNodeId}
        />
      ))}
    </div>
  );
}

/**
 * Takes the filters from the context instead of properties. One path and one status are set at a
 * time, and the two are independent of each other: choosing a path leaves the status as it is.
 */
function Controls() {
  const { t } = useLocale();
  const { pathFilter, setPathFilter, statusFilter, setStatusFilter } = useJourneyMap();
  return (
    <Fold title={t('authorJourney.map.controlsTitle')} className={styles.controls}>
      <fieldset aria-label={t('authorJourney.map.view')}>
        <span className="meta">{t('authorJourney.map.view')}</span>
        {MAP_PATH_FILTERS.map((path) => (
          <Chip
            key={path}
            icon={PATH_ICONS[path]}
            pressed={path === pathFilter}
            onClick={() => setPathFilter(path)}
          >
            {t(`authorJourney.map.paths.${path}`)}
          </Chip>
        ))}
      </fieldset>
      <fieldset aria-label={t('authorJourney.map.filtersTitle')}>
        <span className="meta">{t('authorJourney.map.filtersTitle')}:</span>
        {MAP_STATUS_FILTERS.map((status) => (
          <Chip key={status} pressed={status === statusFilter} onClick={() => setStatusFilter(status)}>
            {t(`authorJourney.map.status.${status}`)}
          </Chip>
        ))}
      </fieldset>
      <p className={styles.legend}>
        <LegendChip tone="unlocked" label={t('authorJourney.map.legend.unlocked')} />
        <LegendChip tone="progress" label={t('authorJourney.map.legend.inProgress')} />
        <LegendChip tone="available" label={t('authorJourney.map.legend.available')} />
        <LegendChip tone="locked" label={t('authorJourney.map.legend.locked')} />
      </p>
    </Fold>
  );
}

const LegendChip = ({
  tone,
  label,
}: {
  /**
   * Names for the stylesheet, which reads them from `data-tone`. They aren't the visual states of
   * the map rules: 'progress' here corresponds to 'inProgress' there.
   */
  tone: 'unlocked' | 'progress' | 'available' | 'locked';
  label: string;
}) => (
  <span data-tone={tone} className={styles.sign}>
    {label}
  </span>
);
