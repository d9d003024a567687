/*
 * Loads the graph of a workspace or of one book and narrows it in two steps: first by node type,
 * then by distance from the selected or focused node. Search, connections and the second step all
 * work on the result of the first, so nodes of a hidden type can't be found or reached there. The
 * canvas draws what is left. Choosing a search result or a connection selects the node and sets
 * `pendingCenterKey`, which the canvas clears through `onCentered`. While nothing is selected or
 * focused, the first search match is highlighted instead.
 */
import { GitFork } from 'lucide-react';
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { GraphEntityType, GraphNode, GraphSnapshot } from '../../shared/records';
import { getLocalizedGraphEntityLabels, useTranslation } from '../i18n';
import type { Gets } from '../session/pageProperties';
import type { EntityFocus } from '../session/store';
import { TAG_CHANGED_EVENT, type TagSwatchMap, useTagSwatches } from '../storybible/tags';
import { classes, Select, StatusCallout, useEscape } from '../ui';
import {
  collectGraphNeighborhoodKeys,
  DEFAULT_GRAPH_ENTITY_TYPES,
  filterGraphSnapshotByKeys,
  filterGraphSnapshotByTypes,
  findGraphSearchMatches,
  getGraphNodeConnections,
  keyOf,
} from './filter';
import { graphNodeBookLabel } from './frame';
import { GraphCanvas } from './GraphCanvas';
import { GraphSettings, TypeFilter } from './GraphPanels';
import { GraphSearch } from './GraphSearch';
import { GraphSelectionBar } from './GraphSelectionBar';
import styles from './GraphViewPage.module.css';
import { NOTHING_SELECTED, useGraphSelection } from './useGraphSelection';
import { useGraphSnapshot } from './useGraphSnapshot';

interface GraphViewPageProperties extends Gets<'onGraphNodeNavigate'> {
  /** The workspace's folder. */
  workspacePath: string;
  tagsEnabled: boolean;
  focusEntity: EntityFocus | null;
  onTagNavigate(tagId: string): void;
  onFocusHandled(): void;
  onOpenPlugins(): void;
  onReferenceNavigate(referenceId: string): void;
}

/** The story records of the workspace, or of one book, as a graph of their links. */
export function GraphViewPage({
  workspacePath,
  tagsEnabled = true,
  focusEntity,
  onTagNavigate,
  onGraphNodeNavigate,
  onReferenceNavigate,
  onFocusHandled,
}: GraphViewPageProperties) {
  const t = useTranslation();
  const swatches = useTagSwatches();
  // The book is stored with the workspace it was chosen in, so that a choice can be recognised as
  // stale once `workspacePath` changes.
  const [bookSelection, setBookSelection] = useState({ workspace: workspacePath, id: '' });
  const [enabledTypes, setEnabledTypes] = useState<ReadonlySet<GraphEntityType>>(
    () => new Set(DEFAULT_GRAPH_ENTITY_TYPES),
  );
  const [query, setQuery] = useState('');
  const [showLabels, setShowLabels] = useState(true);
  const [linkThickness, setLinkThickness] = useState(1);
  const [isFullscreen, setIsFullscreen] = useState(false);
  useEscape(() => setIsFullscreen(false), isFullscreen);

  // A book chosen in another workspace counts as no choice from the very first render after the
  // change. An effect that resets the state would let one render pair the new workspace with the
  // old book's id.
  const bookId = bookSelection.workspace === workspacePath ? bookSelection.id : '';
  // References are part of the request for the snapshot, so switching this type changes what the
  // hook is asked for. The other types are only filtered after loading.
  const withReferences = enabledTypes.has('reference');
  const loaded = useGraphSnapshot({ workspacePath, bookId, withReferences, tagsEnabled });
  const { snapshot, books, isLoading, reload } = loaded;
  useTagChanges(workspacePath, reload);

  const filtered = useMemo(() => {
    // Works on a copy, because `enabledTypes` is React state and must not be mutated. The author's
    // choice for tags is also kept while tags are disabled, and applies again when they are
    // enabled.
    const shownTypes = new Set(enabledTypes);
    if (!tagsEnabled) shownTypes.delete('tag');
    return filterGraphSnapshotByTypes(withTagColors(snapshot, swatches), shownTypes);
  }, [snapshot, swatches, enabledTypes, tagsEnabled]);
  // Depends on the graph filtered by type, not on `visible`: a search also finds nodes that the
  // current depth hides.
  const matches = useMemo(() => findGraphSearchMatches(filtered.nodes, query), [filtered, query]);

  const { selection, select, focusKey } = useGraphSelection(
    loaded,
    filtered.nodes,
    focusEntity,
    onFocusHandled,
  );
  const { nodeKey, depth } = selection;
  // Depth 0 gives null, which means no limit on distance. Otherwise the selected node is the
  // centre, or the focused one if nothing is selected; with neither, the graph also stays whole.
  const centreKey = depth > 0 ? (nodeKey ?? focusKey) : null;
  // Distances are counted along the filtered edges. If two characters are linked only through a
  // tag, hiding tags also breaks the path between them, and depth 2 no longer leads from one to
  // the other.
  const visible = useMemo(
    () =>
      centreKey
        ? filterGraphSnapshotByKeys(filtered, collectGraphNeighborhoodKeys(filtered.edges, centreKey, depth))
        : filtered,
    [filtered, centreKey, depth],
  );
  // Looks in the whole snapshot, so this lookup doesn't depend on which types are shown. A key
  // with no node gives undefined, and the selection bar is then left out.
  const selectedNode = useMemo(
    () => snapshot.nodes.find((node) => keyOf(node) === nodeKey),
    [snapshot, nodeKey],
  );
  // Taken from `filtered` rather than `visible`, so the list leaves out hidden types but doesn't
  // change with the depth.
  const connections = useMemo(
    () => (nodeKey ? getGraphNodeConnections(filtered, nodeKey) : []),
    [filtered, nodeKey],
  );

  // Memoized because `describe` depends on it and is passed to the canvas: both keep their
  // identity until the translator changes.
  const describeTypeAndBooks = useCallback(
    (node: GraphNode) => {
      const type = getLocalizedGraphEntityLabels(t)[node.type];
      return `${type} · ${graphNodeBookLabel(node, t('misc.graphView.workspace'))}`;
    },
    [t],
  );
  const describe = useCallback(
    (node: GraphNode) => `${node.label} · ${describeTypeAndBooks(node)}`,
    [describeTypeAndBooks],
  );

  function openNode(node: GraphNode) {
    // If the record can't be opened, fullscreen mode would cover the message that says why.
    setIsFullscreen(false);
    // Tags and references have their own callbacks, which take only an id; other types pass the
    // whole node on. With tags disabled, opening a tag does nothing more than leave fullscreen
    // mode.
    if (node.type === 'tag') {
      if (tagsEnabled) onTagNavigate(node.id);
    } else if (node.type === 'reference') onReferenceNavigate(node.id);
    else void onGraphNodeNavigate(node);
  }

  return (
    <section className={classes(styles.view, isFullscreen && styles.fullscreen)}>
      <header className={styles.toolbar}>
        <h1 className="visually-hidden">{t('misc.graphView.title')}</h1>
        <GitFork className={styles.mark} />
        <GraphSearch
          query={query}
          onChange={setQuery}
          matches={matches}
          describeTypeAndBooks={describeTypeAndBooks}
          onChoose={(node) => {
            // Clearing the query closes the result list. Depth 0 then brings back the whole
            // filtered graph, so the chosen node is visible even if the previous depth had left it
            // out.
            setQuery('');
            select({ nodeKey: keyOf(node), pendingCenterKey: keyOf(node), depth: 0 });
          }}
        />
        <Select
          label={t('misc.graphView.bookFilter')}
          hideLabel
          value={bookId}
          onChange={(id) => setBookSelection({ workspace: workspacePath, id })}
          options={[
            { value: '', label: t('misc.graphView.allBooks') },
            ...books.map(({ id, title, projectName }) => ({ value: id, label: `${title} · ${projectName}` })),
          ]}
          className={styles.book}
        />
        <TypeFilter {...{ enabledTypes, tagsEnabled }} onChange={setEnabledTypes} nodes={snapshot.nodes} />
        <GraphSettings
          {...{ showLabels, linkThickness, isLoading }}
          onShowLabelsChange={setShowLabels}
          onLinkThicknessChange={setLinkThickness}
          onRefresh={reload}
        />
      </header>
      <div className={styles.body}>
        {loaded.error && (
          <StatusCallout variant="error" className={styles.error}>
            {loaded.error}
          </StatusCallout>
        )}
        <GraphCanvas
          snapshot={visible}
          focusHighlightKey={nodeKey ?? focusKey ?? (matches[0] ? keyOf(matches[0]) : null)}
          selectedNodeKey={nodeKey}
          pendingCenterKey={selection.pendingCenterKey}
          {...{ showLabels, linkThickness, describe, isFullscreen }}
          onSelect={(key) => select({ nodeKey: key })}
          onOpen={openNode}
          onCentered={() => select({ pendingCenterKey: null })}
          onFullscreenChange={setIsFullscreen}
          selectionBar={
            selectedNode && (
              <GraphSelectionBar
                node={selectedNode}
                {...{ describeTypeAndBooks, connections, depth }}
                onDepthChange={(next) => select({ depth: next })}
                onOpen={() => openNode(selectedNode)}
                onChoose={(key) => select({ nodeKey: key, pendingCenterKey: key })}
                onClear={() => select(NOTHING_SELECTED)}
              />
            )
          }
          emptyState={
            !isLoading && visible.nodes.length === 0 ? (
              <NothingShown isFiltered={snapshot.nodes.length > 0} />
            ) : null
          }
        />
      </div>
    </section>
  );
}

/**
 * Tells two cases apart: records were loaded but the filters hide them all, or there are no
 * records in the snapshot.
 */
function NothingShown({ isFiltered }: { isFiltered: boolean }) {
  const t = useTranslation();
  // The key of the heading is also the stem of the description's key: adding `Desc` must give an
  // existing translation for both texts.
  const text = isFiltered ? 'misc.graphView.noVisibleEntities' : 'misc.graphView.noConnections';
  return (
    <div className={styles.empty}>
      <GitFork />
      <h2>{t(text)}</h2>
      <p>{t(`${text}Desc`)}</p>
    </div>
  );
}

/**
 * Calls `onChanged` when a tag changes in this workspace. `onChanged` should keep its identity
 * between renders, because the effect removes and adds the listener again whenever it differs.
 */
function useTagChanges(workspacePath: string, onChanged: () => void): void {
  useEffect(() => {
    const listener = (event: Event) => {
      const { detail } = event as CustomEvent<{ workspacePath: string }>;
      // The event is dispatched on the window, so it can concern another workspace, whose changes
      // don't affect this graph.
      if (detail.workspacePath === workspacePath) onChanged();
    };
    window.addEventListener(TAG_CHANGED_EVENT, listener);
    return () => window.removeEventListener(TAG_CHANGED_EVENT, listener);
  }, [workspacePath, onChanged]);
}

/** Gives tags the colours that their chips have in the current theme. */
function withTagColors({ nodes, edges }: GraphSnapshot, swatches: TagSwatchMap): GraphSnapshot {
  // A tag without a colour key keeps the node's own colour. Otherwise the swatch supplies the
  // components that go inside `rgb()`, with a theme variable in their place if the swatch has
  // none.
  const colorOf = ({ tagColorKey, color }: GraphNode) => {
    if (!tagColorKey) return color;
    return `rgb(${swatches[tagColorKey]['--tag-swatch'] ?? 'var(--aurora-500)'})`;
  };
  // Tags are copied, not changed, because the snapshot is the loaded data and is coloured again
  // when the swatches change. Other nodes and the edge list stay the same objects.
  return {
    nodes: nodes.map((node) => (node.type === 'tag' ? { ...node, color: colorOf(node) } : node)),
    edges,
  };
}
