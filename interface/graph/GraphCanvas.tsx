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
/** Includes the margin above the bar. The whole graph is fitted into the space below it. */
const SELECTION_BAR_HEIGHT = 64;
/** How far down the selection bar can reach when it wraps into two lines. */
const WRAPPED_BAR_HEIGHT = 120;
const LABEL_SIZES = { minCssPx: 14, maxCssPx: 18 };
const NO_EDGES: GraphEdge[] = [];

interface GraphCanvasProperties {
  snapshot: GraphSnapshot;
  /** The selected node, or else one that another page asked to show, or else the first search match. */
  focusHighlightKey: string | null;
  selectedNodeKey: string | null;
  /** The node to centre as soon as the layout is ready; then `onCentered` is called. */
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
  /** Covers the top of the graph, or the bottom while the selected node is at the top. */
  selectionBar: ReactNode;
  /** Shown instead of the drawing when there are no nodes to show. */
  emptyState: ReactNode;
}

export function GraphCanvas(properties: GraphCanvasProperties) {
  const { snapshot, focusHighlightKey, isFullscreen } = properties;
  const { nodes, edges } = snapshot;
  const t = useTranslation();
  const layout = useGraphLayout(snapshot);
  const { degrees, isSettled } = layout;
  const coveredTop = properties.selectionBar ? SELECTION_BAR_HEIGHT : 0;
  const viewport = useGraphView({ ...properties, coveredTop, nodes, layout });
  const { view, width, height } = viewport;
  const selectedPoint = viewport.positions.get(properties.selectedNodeKey ?? '');
  const isBarAtBottom = selectedPoint !== undefined && selectedPoint.y * view.k + view.y < WRAPPED_BAR_HEIGHT;
  const open = (nodeKey: string) => {
    const node = nodes.find((candidate) => keyOf(candidate) === nodeKey);
    if (node) properties.onOpen(node);
  };
  const gestures = useGraphGestures({
    ...viewport,
    findNode: (at) => findNodeAt({ nodes, positions: viewport.positions, degrees, view }, at),
    onSelect: properties.onSelect,
    onOpen: open,
  });

  const hubKeys = useMemo(() => computeHubKeys(degrees), [degrees]);
  // Ignores a disc that was removed since the last event: `gestures` can still have its key.
  const ifShown = (key: string | null) => (key !== null && degrees.has(key) ? key : null);
  const activeKey = ifShown(gestures.keyboardKey) ?? ifShown(gestures.hoveredKey) ?? focusHighlightKey;
  const newest = useMemo(
    () => ({
      nodes,
      // Edges and labels are hidden until the layout is ready.
      edges: isSettled ? edges : NO_EDGES,
      positions: viewport.positions,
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
      viewport.positions,
      degrees,
      view,
      width,
      height,
      activeKey,
      focusHighlightKey,
      hubKeys,
    ],
  );
  // Thousands of nodes take too long to draw for each pan or zoom. Until they are drawn, the last frame is transformed.
  const drawn = useDeferredValue(newest);
  const frame = useMemo(
    () => buildGraphFrame({ ...drawn, neighborKeys: collectClosestKeys(drawn.edges, drawn.activeKey) }),
    [drawn],
  );
  const shownView = drawn.positions === viewport.positions ? view : drawn.view;
  const growth = shownView.k / drawn.view.k;

  return (
    <div ref={viewport.area} className={styles.area} data-bar-at-bottom={isBarAtBottom || undefined}>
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
              onClick={() => viewport.zoom(ZOOM_PER_PRESS)}
            />
            <IconButton
              label={t('misc.graphView.zoomOut')}
              icon={Minus}
              disabled={view.k <= GRAPH_ZOOM_MIN}
              onClick={() => viewport.zoom(1 / ZOOM_PER_PRESS)}
            />
            <IconButton label={t('misc.graphView.resetView')} icon={Scan} onClick={viewport.reset} />
            <IconButton
              label={t(isFullscreen ? 'misc.graphView.exitFullscreen' : 'misc.graphView.fullscreen')}
              icon={isFullscreen ? Minimize2 : Maximize2}
              onClick={() => properties.onFullscreenChange(!isFullscreen)}
            />
          </div>
          {/* biome-ignore lint/a11y/useSemanticElements: a drawing must be an svg, not a fieldset */}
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
              // While panning, the browser then moves the painted layer instead of painting it again.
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
          {/* No nodes and no `emptyState`: the graph is still loading. */}
          {(!isSettled || nodes.length === 0) && (
            <Waiting className={styles.waiting}>{t('common.loading')}</Waiting>
          )}
        </>
      )}
    </div>
  );
}
