import { Tag } from 'lucide-react';
import { type CSSProperties, memo } from 'react';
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

/** More of them cannot fade at once without halting the pointer. */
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

export function Discs({ frame, view, width, height, selectedNodeKey, describe }: DiscsProperties) {
  const isOnCanvas = (x: number, y: number) => x >= 0 && x <= width && y >= 0 && y <= height;
  return (
    <g
      style={{ '--pixel': `${1 / view.k}px` } as CSSProperties}
      className={frame.nodes.length <= FEW_DISCS ? styles.fading : undefined}
    >
      {frame.nodes.map(({ key, node, x, y, worldRadius, fillOpacity, showHalo }) => (
        <Disc
          key={key}
          nodeKey={key}
          node={node}
          x={x}
          y={y}
          radius={worldRadius}
          opacity={fillOpacity}
          haloRadius={showHalo ? worldRadius + 4 / view.k : null}
          isReachable={isOnCanvas(view.x + x * view.k, view.y + y * view.k)}
          isSelected={key === selectedNodeKey}
          describe={describe}
        />
      ))}
    </g>
  );
}

interface DiscProperties {
  nodeKey: string;
  node: GraphNode;
  x: number;
  y: number;
  radius: number;
  opacity: number;
  haloRadius: number | null;
  /** What lies outside the canvas is passed over by the Tab key. */
  isReachable: boolean;
  isSelected: boolean;
  describe: (node: GraphNode) => string;
}

/** Its events are heard by the drawing around it. */
const Disc = memo(function Disc(disc: DiscProperties) {
  const { node, x, y, radius, haloRadius } = disc;
  const name = disc.describe(node);
  const isReference = node.type === 'reference';
  return (
    <>
      {haloRadius && (
        <circle cx={x} cy={y} r={haloRadius} stroke={theme.edgeStrong} className={styles.halo} />
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a button cannot stand in a drawing */}
      <circle
        cx={x}
        cy={y}
        r={radius}
        fill={isReference ? theme.canvas : node.color}
        stroke={theme.labelDim}
        fillOpacity={disc.opacity}
        data-graph-node={disc.nodeKey}
        role="button"
        aria-label={name}
        aria-pressed={disc.isSelected}
        tabIndex={disc.isReachable ? 0 : -1}
        {...tooltip(name)}
        className={classes(styles.disc, isReference && styles.hollow)}
      />
      {node.type === 'tag' && (
        <Tag
          x={x - radius / 2}
          y={y - radius / 2}
          width={radius}
          height={radius}
          color={theme.canvas}
          className={styles.icon}
          style={{ width: radius, height: radius }}
        />
      )}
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
