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

/** All edges of a kind are one path: thousands of elements would make each movement slow. */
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

/** More of them are too much to fade slowly. */
const FEW_DISCS = 300;

/**
 * All discs of one look are one path, as the edges are. What is unrelated to the active node steps back by the opacity
 * of one group, with the related discs drawn once more above it.
 */
export const Discs = memo(function Discs({ frame: { nodes }, zoom }: { frame: GraphFrame; zoom: number }) {
  const faintest = nodes.reduce((opacity, node) => Math.min(opacity, node.fillOpacity), 1);
  const raised = nodes.filter((node) => node.showHalo || node.fillOpacity > faintest);
  return (
    <g className={styles.discs}>
      <g opacity={faintest} className={nodes.length <= FEW_DISCS ? styles.fading : undefined}>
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

/** In units of the layout. A path that lies all over the canvas takes ten times as long to paint as its pieces. */
const CELL = 200;

function groupByLook(nodes: readonly GraphFrameNode[]): Map<string, DiscLook> {
  const looks = new Map<string, DiscLook>();
  for (const { node, x, y, worldRadius: radius, place } of nodes) {
    const isHollow = node.type === 'reference';
    const fill = isHollow ? theme.canvas : node.color;
    const key = `${isHollow} ${fill} ${radius} ${Math.floor(x / CELL)} ${Math.floor(y / CELL)}`;
    const look = looks.get(key) ?? { fill, radius, outline: isHollow ? 1 : 0.35, path: '' };
    // A line without length has round ends and nothing between them.
    look.path += `M${place}h0`;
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

/** Nobody walks through more of them with the Tab key; whoever comes nearer reaches the others. */
const MOST_BUTTONS = 300;

interface DiscButtonsProperties {
  frame: GraphFrame;
  view: GraphView;
  width: number;
  height: number;
  selectedNodeKey: string | null;
  /** Name, type and books of a node in one line. */
  describe: (node: GraphNode) => string;
}

/** What the keyboard and assistive technology find in the place of the discs whose middle is on the canvas. */
export const DiscButtons = memo(function DiscButtons(properties: DiscButtonsProperties) {
  const { frame, view, width, height, selectedNodeKey, describe } = properties;
  return (
    <g className={styles.buttons}>
      {frame.nodes
        .filter((node) => {
          const [x, y] = [view.x + node.x * view.k, view.y + node.y * view.k];
          return x >= 0 && x <= width && y >= 0 && y <= height;
        })
        .filter(({ showHalo }, place) => place < MOST_BUTTONS || showHalo)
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

/** Its events are heard by the drawing around it. */
const DiscButton = memo(function DiscButton(disc: DiscButtonProperties) {
  const name = disc.describe(disc.node);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button cannot stand in a drawing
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
    // Wide enough to be read over discs and lines.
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
