/*
 * Draws one region of the journey map as a banner above a winding path of milestones. The nodes of
 * the region are first joined with their evaluated milestones and filtered; what remains is drawn
 * in the region's order, with a connector where two neighbours follow each other in a chain.
 * Filters and selection are owned by the parent, and a click reports the milestone's id to it.
 */
import { Fragment } from 'react';
import { useLocale } from '../../i18n';
import { getPreviousChainMilestoneId, type JourneyMapRegion, type MapColumn } from '../catalogue';
import { getRegionMapProgress, isMapNodeVisible } from '../mapRules';
import type { EvaluatedMilestone } from '../rules';
import { Emblem } from './Emblem';
import { MapOrbitNode } from './MapOrbitNode';
import styles from './MapRegionPath.module.css';

/** The horizontal centre of a column, in percent of the map's width. */
const columnPosition = (column: MapColumn = 'center'): number =>
  ({ left: 18, center: 50, right: 82 })[column] ?? 50;

interface Properties {
  region: JourneyMapRegion;
  regionIndex: number;
  milestones: readonly EvaluatedMilestone[];
  milestoneById: ReadonlyMap<string, EvaluatedMilestone>;
  pathFilter: string;
  statusFilter: string;
  selectedNodeId: string | null;
  onSelectNode(milestoneId: string): void;
}

/** A region of the map with the milestones that match the filters, or nothing if none does. */
export function MapRegionPath({
  region,
  regionIndex,
  milestones,
  milestoneById,
  pathFilter,
  statusFilter,
  selectedNodeId,
  onSelectNode,
}: Properties) {
  const { t } = useLocale();
  // Filters and joins in one pass: a node whose milestone is unknown or filtered out becomes an
  // empty array and disappears, the others carry their milestone along. The order of region.nodes
  // is kept, which the connectors below rely on.
  const visibleNodes = region.nodes.flatMap((node) => {
    const milestone = milestoneById.get(node.milestoneId);
    return milestone && isMapNodeVisible(milestone, pathFilter, statusFilter) ? [{ ...node, milestone }] : [];
  });
  if (visibleNodes.length === 0) return null;
  // Neither filter is passed here, so the banner counts the region as a whole even when the path
  // below shows just a few of its nodes.
  const { unlocked, total } = getRegionMapProgress(region, milestones);
  return (
    <section data-tone={region.tone} data-first={regionIndex === 0} className={styles.region}>
      <header className={styles.banner}>
        <Emblem>{region.emoji}</Emblem>
        <h3>{t(`authorJourney.map.regions.${region.labelKey}`)}</h3>
        {unlocked === total ? (
          <b className={styles.complete}>{t('authorJourney.map.regionComplete')}</b>
        ) : (
          <small className="number">{t('authorJourney.map.regionProgress', { unlocked, total })}</small>
        )}
        <p className="meta">{t(`authorJourney.map.regions.${region.subtitleKey}`)}</p>
      </header>
      <div className={styles.path}>
        {visibleNodes.map(({ milestoneId, column, milestone }, index) => {
          // Undefined for the first node, which therefore gets no connector.
          const before = visibleNodes[index - 1];
          // Neighbours on the screen need not be neighbours in the chain. If A, B and C form a
          // chain and a filter hides B, then A stands directly before C, but no line is drawn
          // between them.
          const isNextStep = before && before.milestoneId === getPreviousChainMilestoneId(milestoneId);
          return (
            <Fragment key={milestoneId}>
              {isNextStep && (
                <MapPathConnector
                  fromColumn={before.column}
                  toColumn={column}
                  lit={before.milestone.unlocked && milestone.unlocked}
                />
              )}
              <div data-column={column} className={styles.node}>
                <MapOrbitNode
                  {...{ milestone, milestoneById }}
                  selected={milestoneId === selectedNodeId}
                  onSelect={() => onSelectNode(milestoneId)}
                />
              </div>
            </Fragment>
          );
        })}
      </div>
    </section>
  );
}

/** The line from a milestone down to the next one. */
function MapPathConnector({
  fromColumn,
  toColumn,
  lit,
}: {
  fromColumn?: MapColumn;
  toColumn?: MapColumn;
  /**
   * True when the milestones at both ends are unlocked.
   */
  lit: boolean;
}) {
  const to = columnPosition(toColumn);
  // Without a column of its own the start takes the column of the end, which gives a vertical
  // line.
  const from = fromColumn ? columnPosition(fromColumn) : to;
  // Equal columns get a plain line. From left to right the path is "M 18 0 C 18 12, 82 20, 82 32":
  // each control point lies straight below or above its end, so the curve leaves and arrives
  // vertically. The view box is 100 wide, so the percentages serve directly as coordinates.
  const isStraight = Math.abs(from - to) < 0.5;
  return (
    <svg viewBox="0 0 100 32" preserveAspectRatio="none" aria-hidden="true" className={styles.connector}>
      <path
        d={isStraight ? `M ${from} 0 L ${to} 32` : `M ${from} 0 C ${from} 12, ${to} 20, ${to} 32`}
        data-lit={lit}
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}
