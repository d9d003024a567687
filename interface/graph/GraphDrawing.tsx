import { Tag } from 'lucide-react';
import { type CSSProperties, Fragment, memo } from 'react';
import type { GraphNode } from '../../shared/records';
import { classes, tooltip } from '../ui';
import { type GraphFrame, type GraphView, getSemanticGraphTheme, type PlacedGraphLabel } from './frame';
import styles from './GraphCanvas.module.css';

const theme = getSemanticGraphTheme();

/** All edges of a kind are one path: thousands of elements would make each movement slow. */
export function Edges({ frame, thickness }: { frame: GraphFrame; thickness: number }) {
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
}

/** More of them are too much to fade slowly. */
const FEW_DISCS = 300;

interface DiscsProperties {
  frame: GraphFrame;
  view: GraphView;
  width: number;
  height: number;
  selectedNodeKey: string | null;
  /** Name, type and books of a node in one line. */
  describe: (node: GraphNode) => string;
}

/**
 * What is unrelated to the active node steps back by the opacity of one group, with the related discs drawn once more
 * above it: changing thousands of discs whenever the pointer meets another one would halt it.
 */
export function Discs({ frame, view, width, height, selectedNodeKey, describe }: DiscsProperties) {
  const { nodes } = frame;
  const isOnCanvas = (x: number, y: number) => x >= 0 && x <= width && y >= 0 && y <= height;
  const faintest = nodes.reduce((opacity, node) => Math.min(opacity, node.fillOpacity), 1);
  const raised = nodes.filter((node) => node.showHalo || node.fillOpacity > faintest);
  return (
    <g style={{ '--pixel': `${1 / view.k}px` } as CSSProperties}>
      <g opacity={faintest} className={nodes.length <= FEW_DISCS ? styles.fading : undefined}>
        {nodes.map(({ key, node, x, y, worldRadius }) => (
          <Disc
            key={key}
            nodeKey={key}
            {...{ node, x, y, describe }}
            radius={worldRadius}
            isReachable={isOnCanvas(view.x + x * view.k, view.y + y * view.k)}
            isSelected={key === selectedNodeKey}
          />
        ))}
      </g>
      <g className={styles.raised}>
        {raised.map(({ key, node, x, y, worldRadius, showHalo }) => (
          <Fragment key={key}>
            {showHalo && (
              <circle
                cx={x}
                cy={y}
                r={worldRadius + 4 / view.k}
                stroke={theme.edgeStrong}
                className={styles.halo}
              />
            )}
            <circle {...shape(node, x, y, worldRadius)} />
            {node.type === 'tag' && <TagMark x={x} y={y} size={worldRadius} />}
          </Fragment>
        ))}
      </g>
    </g>
  );
}

const shape = ({ type, color }: GraphNode, x: number, y: number, radius: number) => ({
  cx: x,
  cy: y,
  r: radius,
  fill: type === 'reference' ? theme.canvas : color,
  stroke: theme.labelDim,
  className: classes(styles.disc, type === 'reference' && styles.hollow),
});

const TagMark = ({ x, y, size }: { x: number; y: number; size: number }) => (
  <Tag
    x={x - size / 2}
    y={y - size / 2}
    width={size}
    height={size}
    color={theme.canvas}
    className={styles.icon}
    style={{ width: size, height: size }}
  />
);

interface DiscProperties {
  nodeKey: string;
  node: GraphNode;
  x: number;
  y: number;
  radius: number;
  /** What lies outside the canvas is passed over by the Tab key. */
  isReachable: boolean;
  isSelected: boolean;
  describe: (node: GraphNode) => string;
}

/** Its events are heard by the drawing around it. */
const Disc = memo(function Disc(disc: DiscProperties) {
  const { node, x, y, radius } = disc;
  const name = disc.describe(node);
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a button cannot stand in a drawing */}
      <circle
        {...shape(node, x, y, radius)}
        data-graph-node={disc.nodeKey}
        role="button"
        aria-label={name}
        aria-pressed={disc.isSelected}
        tabIndex={disc.isReachable ? 0 : -1}
        {...tooltip(name)}
      />
      {node.type === 'tag' && <TagMark x={x} y={y} size={radius} />}
    </>
  );
});

export const Labels = ({ frame }: { frame: GraphFrame }) => (
  <g className={styles.labels} stroke={theme.canvas} strokeWidth={frame.labelMetrics.strokeWidth}>
    {frame.labels.map((label) => (
      <Label key={label.key} label={label} subtitleSize={frame.labelMetrics.subtitle} />
    ))}
  </g>
);

const seen = (opacity: number) => ({ fillOpacity: opacity, strokeOpacity: opacity });

function Label({ label, subtitleSize }: { label: PlacedGraphLabel; subtitleSize: number }) {
  const { screenX, screenY, fontSize, fontWeight, opacity } = label;
  return (
    <>
      <text x={screenX} y={screenY} fill={theme.label} {...{ fontSize, fontWeight }} {...seen(opacity)}>
        {label.text}
      </text>
      {label.subtitle && (
        <text
          x={screenX}
          y={screenY + fontSize * 1.1}
          fill={theme.labelDim}
          fontSize={label.subtitleFontSize ?? subtitleSize}
          {...seen(opacity * 0.9)}
        >
          {label.subtitle}
        </text>
      )}
    </>
  );
}
