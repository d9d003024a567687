import { Tag } from 'lucide-react';
import { Fragment, memo } from 'react';
import type { GraphNode } from '../../shared/records';
import { tooltipAbove } from '../ui';
import {
  type GraphFrame,
  type GraphFrameNode,
  type GraphView,
  getSemanticGraphTheme,
  LABEL_DROP_PX,
  type PlacedGraphLabel,
} from './frame';
import styles from './GraphCanvas.module.css';

const theme = getSemanticGraphTheme();

/** All edges of a kind are one SVG path: thousands of elements would make pan and zoom slow. */
export const Edges = memo(function Edges({ frame, thickness }: { frame: GraphFrame; thickness: number }) {
  const normal = {
    stroke: theme.edge,
    strokeWidth: frame.edgeStrokeWidth * thickness,
    opacity: frame.edgeOpacity,
  };
  const highlighted = {
    stroke: theme.edgeStrong,
    strokeWidth: frame.edgeHighlightStrokeWidth * thickness,
    opacity: frame.edgeHighlightOpacity,
  };
  return (
    <g fill="none" strokeLinecap="round" className={styles.edges}>
      {frame.edgePath && <path d={frame.edgePath} {...normal} />}
      {frame.edgeHighlightPath && <path d={frame.edgeHighlightPath} {...highlighted} />}
      {frame.referenceEdgePath && (
        <path d={frame.referenceEdgePath} {...normal} data-reference-edges="true" />
      )}
      {frame.referenceEdgeHighlightPath && (
        <path d={frame.referenceEdgeHighlightPath} {...highlighted} data-reference-edges="highlight" />
      )}
    </g>
  );
});

/** Discs fade in a transition only up to this number: with more, it would be too slow. */
const MAX_FADING_DISCS = 300;

/**
 * Discs of the same colour and size share an SVG path, as edges do. Discs that are unrelated to the active node are
 * dimmed: the opacity of the whole group is lowered, and the related discs are drawn again above it.
 */
export const Discs = memo(function Discs({ frame: { nodes }, zoom }: { frame: GraphFrame; zoom: number }) {
  const faintest = nodes.reduce((opacity, node) => Math.min(opacity, node.fillOpacity), 1);
  const raised = nodes.filter((node) => node.showHalo || node.fillOpacity > faintest);
  return (
    <g className={styles.discs}>
      <g opacity={faintest} className={nodes.length <= MAX_FADING_DISCS ? styles.fading : undefined}>
        <DiscPaths nodes={nodes} zoom={zoom} />
      </g>
      {raised
        .filter(({ showHalo }) => showHalo)
        .map(({ key, x, y, worldRadius }) => (
          <circle
            key={key}
            cx={x}
            cy={y}
            r={worldRadius + 4 / zoom}
            stroke={theme.edgeStrong}
            strokeWidth={1.5 / zoom}
            className={styles.halo}
          />
        ))}
      <DiscPaths nodes={raised} zoom={zoom} />
    </g>
  );
});

interface DiscLook {
  fill: string;
  radius: number;
  /** The width of the thin outline, in pixels of the screen. */
  outline: number;
  path: string;
}

/** The width of a grid cell, in units of the layout. Only discs in one cell share a path: larger paths paint slowly. */
const CELL = 200;

function groupByLook(nodes: readonly GraphFrameNode[]): Map<string, DiscLook> {
  const looks = new Map<string, DiscLook>();
  for (const { node, x, y, worldRadius: radius, pathPoint } of nodes) {
    const isHollow = node.type === 'reference';
    const fill = isHollow ? theme.canvas : node.color;
    const key = `${isHollow} ${fill} ${radius} ${Math.floor(x / CELL)} ${Math.floor(y / CELL)}`;
    const look = looks.get(key) ?? { fill, radius, outline: isHollow ? 1 : 0.35, path: '' };
    // A line of length 0 with round caps is drawn as a disc.
    look.path += `M${pathPoint}h0`;
    looks.set(key, look);
  }
  return looks;
}

const DiscPaths = ({ nodes, zoom }: { nodes: readonly GraphFrameNode[]; zoom: number }) => (
  <>
    {[...groupByLook(nodes)].map(([key, { fill, radius, outline, path }]) => (
      <Fragment key={key}>
        <path d={path} stroke={theme.labelDim} strokeWidth={2 * radius + outline / zoom} />
        <path d={path} stroke={fill} strokeWidth={2 * radius - outline / zoom} />
      </Fragment>
    ))}
    {nodes
      .filter(({ node }) => node.type === 'tag')
      .map(({ key, x, y, worldRadius: size }) => (
        <Tag
          key={key}
          x={x - size / 2}
          y={y - size / 2}
          width={size}
          height={size}
          color={theme.canvas}
          style={{ width: size, height: size }}
        />
      ))}
  </>
);

/** At most about this many visible nodes are tab stops. Zooming in shows fewer, which makes the others reachable. */
const MAX_BUTTONS = 300;

interface DiscButtonsProperties {
  frame: GraphFrame;
  view: GraphView;
  width: number;
  height: number;
  selectedNodeKey: string | null;
  describe: (node: GraphNode) => string;
}

/** Transparent buttons over the visible discs, for the keyboard, assistive technology and tooltips. */
export const DiscButtons = memo(function DiscButtons(properties: DiscButtonsProperties) {
  const { frame, view, width, height, selectedNodeKey, describe } = properties;
  return (
    <g className={styles.buttons}>
      {frame.nodes
        .filter((node) => {
          const [x, y] = [view.x + node.x * view.k, view.y + node.y * view.k];
          return x >= 0 && x <= width && y >= 0 && y <= height;
        })
        .filter(({ showHalo }, index) => index < MAX_BUTTONS || showHalo)
        .map(({ key, node, x, y, worldRadius }) => (
          <DiscButton
            key={key}
            nodeKey={key}
            {...{ node, x, y, describe }}
            radius={worldRadius}
            isSelected={key === selectedNodeKey}
          />
        ))}
    </g>
  );
});

interface DiscButtonProperties {
  nodeKey: string;
  node: GraphNode;
  x: number;
  y: number;
  radius: number;
  isSelected: boolean;
  describe: (node: GraphNode) => string;
}

/** Has no event handlers: `useGraphGestures` handles the events of all discs on the drawing. */
const DiscButton = memo(function DiscButton(disc: DiscButtonProperties) {
  const name = disc.describe(disc.node);
  return (
    // biome-ignore lint/a11y/useSemanticElements: an svg can't contain a button
    <circle
      cx={disc.x}
      cy={disc.y}
      r={disc.radius}
      data-graph-node={disc.nodeKey}
      role="button"
      aria-label={name}
      aria-pressed={disc.isSelected}
      tabIndex={0}
      {...tooltipAbove(name)}
    />
  );
});

export const Labels = memo(({ frame }: { frame: GraphFrame }) => (
  <g
    transform={`translate(0 ${LABEL_DROP_PX})`}
    className={styles.labels}
    stroke={theme.canvas}
    // The outline keeps labels readable over discs and edges.
    strokeWidth={3 * frame.labelMetrics.strokeWidth}
  >
    {frame.labels.map((label) => (
      <Label key={label.key} label={label} subtitleSize={frame.labelMetrics.subtitle} />
    ))}
  </g>
));

function Label({ label, subtitleSize }: { label: PlacedGraphLabel; subtitleSize: number }) {
  const { screenX, screenY, fontSize, fontWeight, opacity } = label;
  return (
    <>
      <text x={screenX} y={screenY} fill={theme.label} {...{ fontSize, fontWeight }} fillOpacity={opacity}>
        {label.text}
      </text>
      {label.subtitle && (
        <text
          x={screenX}
          y={screenY + fontSize * 1.1}
          fill={theme.labelDim}
          fontSize={label.subtitleFontSize ?? subtitleSize}
          fillOpacity={opacity * 0.9}
        >
          {label.subtitle}
        </text>
      )}
    </>
  );
}
