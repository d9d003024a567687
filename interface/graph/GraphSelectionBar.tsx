/*
 * Shows the selected node with a button to open it, its connections, a choice of depth and a
 * button to clear the selection. It holds no state of its own: each action calls back to the
 * parent, which passes new properties. A click on a connection reports the neighbour's key rather
 * than the node itself.
 */
import { X } from 'lucide-react';
import type { GraphEdge, GraphNode } from '../../shared/records';
import { type Translator, useTranslation } from '../i18n';
import { Button, IconButton, List, Row, SegmentedControl } from '../ui';
import { Disclosure } from './Disclosure';
import { type GraphNodeConnection, humanizeRelation } from './filter';
import styles from './GraphViewPage.module.css';

/**
 * Limits the rows, not the count. With 70 connections, the heading counts 70, 50 rows appear, and
 * a note below gives both numbers.
 */
const MOST_CONNECTIONS = 50;

/** How many links away from the selected node the graph reaches; 0 shows all of it. */
export type ConnectionDepth = 0 | 1 | 2 | 3;

interface GraphSelectionBarProperties {
  node: GraphNode;
  describeTypeAndBooks(node: GraphNode): string;
  /**
   * One entry for each edge, so a neighbour with two edges to this node appears twice. This is why
   * rows take their React key from the edge's id and not from `neighborKey`.
   */
  connections: GraphNodeConnection[];
  depth: ConnectionDepth;
  onDepthChange(depth: ConnectionDepth): void;
  onOpen(): void;
  onChoose(nodeKey: string): void;
  onClear(): void;
}

/**
 * The two fixed kinds have translated texts, which win over any label on the edge. Other edges
 * show their own label or, if that is missing or empty, the relation in words.
 */
function relationText({ kind, label, relation }: GraphEdge, t: Translator): string {
  if (kind === 'tag-assignment') return t('tags.taggedWith');
  if (kind === 'reference-mention') return t('references.graphMentions');
  return label || humanizeRelation(relation);
}

export function GraphSelectionBar(properties: GraphSelectionBarProperties) {
  const t = useTranslation();
  const { node, connections, depth } = properties;
  const total = connections.length;
  // The control works with strings, and its value is turned back with `Number` and a cast that
  // checks nothing. Each value here must therefore be a number that `ConnectionDepth` allows.
  const depths = [
    { value: '1', label: t('misc.graphView.depth1') },
    { value: '2', label: t('misc.graphView.depth2') },
    { value: '3', label: t('misc.graphView.depth3') },
    { value: '0', label: t('misc.graphView.showAll') },
  ];
  return (
    <section aria-label={t('misc.graphView.selectedNode')} className={styles.selection}>
      <p className={styles.selected}>
        <strong>{node.label}</strong>
        <small className="meta">{properties.describeTypeAndBooks(node)}</small>
      </p>
      <Button size="small" onClick={properties.onOpen}>
        {t('misc.graphView.openEntity')}
      </Button>
      <Disclosure label={t('misc.graphView.connectionCount', { count: total })}>
        {total === 0 && <p className={styles.nothing}>{t('misc.graphView.noVisibleConnections')}</p>}
        <List>
          {connections.slice(0, MOST_CONNECTIONS).map(({ edge, neighbor, neighborKey }) => (
            <Row
              key={edge.id}
              detail={relationText(edge, t)}
              onClick={() => properties.onChoose(neighborKey)}
            >
              {neighbor.label}
            </Row>
          ))}
        </List>
        {total > MOST_CONNECTIONS && (
          <p className={styles.nothing}>
            {t('misc.graphView.connectionLimit', { count: MOST_CONNECTIONS, total })}
          </p>
        )}
      </Disclosure>
      <SegmentedControl
        label={t('misc.graphView.connectionDepth')}
        value={String(depth)}
        onChange={(value) => properties.onDepthChange(Number(value) as ConnectionDepth)}
        options={depths}
      />
      <IconButton label={t('misc.graphView.clearSelection')} icon={X} onClick={properties.onClear} />
    </section>
  );
}
