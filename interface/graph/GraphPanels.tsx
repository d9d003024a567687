/*
 * Draws two popovers for the graph: one chooses which types of node are shown, the other sets
 * labels and link thickness and asks for a reload. Neither keeps these values itself. They come in
 * as properties, and a change goes out through a callback, so a control moves only when the caller
 * passes the new value back.
 */
import { RefreshCw, Settings2, SlidersHorizontal } from 'lucide-react';
import type { CSSProperties } from 'react';
import { graphEntityColors } from '../../shared/graph';
import type { GraphEntityType, GraphNode } from '../../shared/records';
import { getLocalizedGraphEntityLabels, useLocale, useTranslation } from '../i18n';
import { Button, Checkbox, classes } from '../ui';
import { Disclosure } from './Disclosure';
import { DEFAULT_GRAPH_ENTITY_TYPES, GRAPH_ENTITY_TYPES } from './filter';
import styles from './GraphViewPage.module.css';

interface TypeFilterProperties {
  enabledTypes: ReadonlySet<GraphEntityType>;
  /**
   * Gets the complete new set, not just the type that changed. It can be empty, as after "hide
   * all".
   */
  onChange(types: ReadonlySet<GraphEntityType>): void;
  tagsEnabled: boolean;
  /** The loaded nodes, not yet filtered by type, to show how many each type has. */
  nodes: GraphNode[];
}

export function TypeFilter({ enabledTypes, onChange, tagsEnabled, nodes }: TypeFilterProperties) {
  const { t, dateLocale } = useLocale();
  const labels = getLocalizedGraphEntityLabels(t);
  // Without tags the type is just left out of the list: `enabledTypes` isn't changed, so it can
  // still contain it.
  const offered = GRAPH_ENTITY_TYPES.filter((type) => type !== 'tag' || tagsEnabled);
  // A type that is switched off keeps its number, because `nodes` isn't filtered by type: 12
  // loaded tags show 12 either way. References are the exception and show a text while they are
  // off.
  const countOf = (type: GraphEntityType) =>
    type === 'reference' && !enabledTypes.has(type)
      ? t('misc.graphView.layerOff')
      : nodes.filter((node) => node.type === type).length.toLocaleString(dateLocale);
  // Works on a copy, because the set belongs to the caller and React notices a change by a new
  // object. `delete` returns whether the type was there, so a type that was on is removed and one
  // that was off is added: from {tag, reference}, toggling tag gives {reference}, and toggling it
  // again brings it back.
  const toggle = (type: GraphEntityType) => {
    const next = new Set(enabledTypes);
    if (!next.delete(type)) next.add(type);
    onChange(next);
  };
  return (
    <Disclosure label={t('misc.graphView.filters')} icon={SlidersHorizontal} alignEnd>
      {offered.map((type) => (
        <Checkbox
          key={type}
          checked={enabledTypes.has(type)}
          onChange={() => toggle(type)}
          className={styles.type}
          label={
            <>
              <i style={{ '--swatch': graphEntityColors[type] } as CSSProperties} />
              {labels[type]}
              <span className={classes('meta', 'number')}>{countOf(type)}</span>
            </>
          }
        />
      ))}
      <div className={styles.panelEnd}>
        <Button
          size="small"
          disabled={enabledTypes.size === DEFAULT_GRAPH_ENTITY_TYPES.length}
          onClick={() => onChange(new Set(DEFAULT_GRAPH_ENTITY_TYPES))}
        >
          {t('misc.graphView.showAll')}
        </Button>
        <Button size="small" disabled={enabledTypes.size === 0} onClick={() => onChange(new Set())}>
          {t('misc.graphView.hideAll')}
        </Button>
      </div>
    </Disclosure>
  );
}

interface GraphSettingsProperties {
  showLabels: boolean;
  onShowLabelsChange(showLabels: boolean): void;
  /**
   * A factor for the width of the edges, from 0.5 to 2 in steps of 0.25. At 1 they keep their
   * normal width, at 2 they are twice as wide.
   */
  linkThickness: number;
  /**
   * Called repeatedly while the slider is dragged, with the input's text already turned into a
   * number.
   */
  onLinkThicknessChange(thickness: number): void;
  /**
   * Blocks the refresh button, so a second reload can't be started from here during the first.
   */
  isLoading: boolean;
  onRefresh(): void;
}

export function GraphSettings(properties: GraphSettingsProperties) {
  const t = useTranslation();
  const { showLabels, linkThickness, isLoading } = properties;
  return (
    <Disclosure label={t('misc.graphView.settings')} icon={Settings2} alignEnd>
      <Checkbox
        checked={showLabels}
        onChange={properties.onShowLabelsChange}
        label={t('misc.graphView.labels')}
        className={styles.type}
      />
      <label className={styles.thickness}>
        {t('misc.graphView.linkThickness')}
        <input
          type="range"
          min={0.5}
          max={2}
          step={0.25}
          value={linkThickness}
          onChange={(event) => properties.onLinkThicknessChange(Number(event.target.value))}
        />
      </label>
      <div className={styles.panelEnd}>
        <Button
          size="small"
          icon={RefreshCw}
          disabled={isLoading}
          data-turning={isLoading || undefined}
          className={styles.refresh}
          onClick={properties.onRefresh}
        >
          {t('misc.graphView.refresh')}
        </Button>
      </div>
    </Disclosure>
  );
}
