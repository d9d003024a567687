import { Maximize2, Minimize2, Minus, Plus, Scan } from 'lucide-react';
import { type ReactNode, useDeferredValue, useMemo } from 'react';
import type { GraphEdge, GraphNode, GraphSnapshot } from '../../shared/records';
import { useTranslation } from '../i18n';
import { IconButton, Waiting } from '../ui';
import { collectClosestKeys, keyOf } from './filter';
import { buildGraphFrame, computeHubKeys, findNodeAt } from './frame';
import styles from './GraphCanvas.module.css';
import { DiscButtons, Discs, Edges, Labels } from './GraphDrawing';
import { useGraphGestures } from './useGraphGestures';
import { useGraphLayout } from './useGraphLayout';
import { useGraphView } from './useGraphView';
import { GRAPH_ZOOM_MAX, GRAPH_ZOOM_MIN } from './view';

const ZOOM_PER_PRESS = 1.3;
/** With the space above it. The whole graph is shown below it. */
const SELECTION_BAR_HEIGHT = 64;
/** Where the bar breaks into two lines it still covers no disc that lies deeper. */
const HEAD_HEIGHT = 120;
const LABEL_SIZES = { minCssPx: 14, maxCssPx: 18 };
const NO_EDGES: GraphEdge[] = [];

interface GraphCanvasProperties {
  snapshot: GraphSnapshot;
  /** Drawn as the selected one. */
  focusHighlightKey: string | null;
  selectedNodeKey: string | null;
  /** Comes into the middle as soon as it has a place; then `onCentered` is called. */
  pendingCenterKey: string | null;
  showLabels: boolean;
  linkThickness: number;
  /** Name, type and books of a node in one line. */
  describe(node: GraphNode): string;
  onSelect(nodeKey: string): void;
  onOpen(node: GraphNode): void;
  onCentered(): void;
  isFullscreen: boolean;
  onFullscreenChange(isFullscreen: boolean): void;
  /** Lies over the head of the graph, and at its foot while the selected disc is up there. */
  selectionBar: ReactNode;
  /** Stands in the place of the drawing, which keeps its view meanwhile. */
  emptyState: ReactNode;
}

export function GraphCanvas(properties: GraphCanvasProperties) {
  const { snapshot, focusHighlightKey, isFullscreen } = properties;
  const { nodes, edges } = snapshot;
  const t = useTranslation();
  const layout = useGraphLayout(snapshot);
  const { degrees, isSettled } = layout;
  const coveredTop = properties.selectionBar ? SELECTION_BAR_HEIGHT : 0;
  const look = useGraphView({ ...properties, coveredTop, nodes, layout });
  const { view, width, height } = look;
  const selectedPoint = look.positions.get(properties.selectedNodeKey ?? '');
  const isHeadTaken = selectedPoint !== undefined && selectedPoint.y * view.k + view.y < HEAD_HEIGHT;
  const open = (nodeKey: string) => {
    const node = nodes.find((candidate) => keyOf(candidate) === nodeKey);
    if (node) properties.onOpen(node);
  };
  const gestures = useGraphGestures({
    ...look,
    findNode: (at) => findNodeAt({ nodes, positions: look.positions, degrees, view }, at),
    onSelect: properties.onSelect,
    onOpen: open,
  });

  const hubKeys = useMemo(() => computeHubKeys(degrees), [degrees]);
  // A disc that is gone takes its focus and the pointer along without a word.
  const ifShown = (key: string | null) => (key !== null && degrees.has(key) ? key : null);
  const activeKey = ifShown(gestures.keyboardKey) ?? ifShown(gestures.hoveredKey) ?? focusHighlightKey;
  const newest = useMemo(
    () => ({
      nodes,
      // Lines and names wait until each node has its place.
      edges: isSettled ? edges : NO_EDGES,
      positions: look.positions,
      degrees,
      view,
      canvasWidth: width,
      canvasHeight: height,
      labelSizeOptions: LABEL_SIZES,
      activeKey,
      focusedKey: focusHighlightKey,
      hubKeys,
    }),
    [
      nodes,
      edges,
      isSettled,
      look.positions,
      degrees,
      view,
      width,
      height,
      activeKey,
      focusHighlightKey,
      hubKeys,
    ],
  );
  // Thousands of nodes take longer to draw than a movement lasts. Until they are, the last picture moves along.
  const drawn = useDeferredValue(newest);
  const frame = useMemo(
    () => buildGraphFrame({ ...drawn, neighborKeys: collectClosestKeys(drawn.edges, drawn.activeKey) }),
    [drawn],
  );
  const shownView = drawn.positions === look.positions ? view : drawn.view;
  const growth = shownView.k / drawn.view.k;

  return (
    <div ref={look.area} className={styles.area} data-head-taken={isHeadTaken || undefined}>
      {properties.selectionBar}
      {properties.emptyState ?? (
        <>
          {nodes.length > 0 && edges.length === 0 && (
            <p className={styles.notice} style={{ marginTop: coveredTop }}>
              {t('misc.graphView.isolatedNodes')}
            </p>
          )}
          <div className={styles.controls}>
            <IconButton
              label={t('misc.graphView.zoomIn')}
              icon={Plus}
              disabled={view.k >= GRAPH_ZOOM_MAX}
              onClick={() => look.zoom(ZOOM_PER_PRESS)}
            />
            <IconButton
              label={t('misc.graphView.zoomOut')}
              icon={Minus}
              disabled={view.k <= GRAPH_ZOOM_MIN}
              onClick={() => look.zoom(1 / ZOOM_PER_PRESS)}
            />
            <IconButton label={t('misc.graphView.resetView')} icon={Scan} onClick={look.reset} />
            <IconButton
              label={t(isFullscreen ? 'misc.graphView.exitFullscreen' : 'misc.graphView.fullscreen')}
              icon={isFullscreen ? Minimize2 : Maximize2}
              onClick={() => properties.onFullscreenChange(!isFullscreen)}
            />
          </div>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot stand in a drawing */}
          <svg
            {...gestures.handlers}
            role="group"
            aria-label={t('misc.graphView.graphAria')}
            viewBox={`0 0 ${width} ${height}`}
            data-panning={gestures.isPanning || undefined}
            data-pointing={gestures.hoveredKey !== null || undefined}
            className={styles.drawing}
          >
            <rect width={width} height={height} className={styles.ground} />
            <g
              transform={`translate(${shownView.x} ${shownView.y}) scale(${shownView.k})`}
              // What is painted once is only shifted then.
              style={gestures.isPanning ? { willChange: 'transform' } : undefined}
            >
              <Edges frame={frame} thickness={properties.linkThickness} />
              <Discs frame={frame} zoom={drawn.view.k} />
              <DiscButtons
                frame={frame}
                view={drawn.view}
                width={drawn.canvasWidth}
                height={drawn.canvasHeight}
                selectedNodeKey={properties.selectedNodeKey}
                describe={properties.describe}
              />
            </g>
            <g
              transform={`translate(${shownView.x - growth * drawn.view.x} ${shownView.y - growth * drawn.view.y}) scale(${growth})`}
            >
              {properties.showLabels && isSettled && <Labels frame={frame} />}
            </g>
          </svg>
          {/* A graph without nodes has an empty state: these are still being read. */}
          {(!isSettled || nodes.length === 0) && (
            <Waiting className={styles.waiting}>{t('common.loading')}</Waiting>
          )}
        </>
      )}
    </div>
  );
}
