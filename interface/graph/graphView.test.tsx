// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { GraphEdge, GraphNode, WorkspaceGraphSnapshot } from '../../shared/records';
import { button, click, drawPage, enter, field, press, redraw } from '../standIn/testPage';
import { TAG_CHANGED_EVENT } from '../storybible/tags';
import { GraphViewPage } from './GraphViewPage';
import { edge, node } from './testGraph';

const books = ['Ebb', 'Flood'].map((title) => ({ id: title, title, projectId: 'p', projectName: 'Sea' }));
const snapshot = (nodes: GraphNode[], edges: GraphEdge[] = []): WorkspaceGraphSnapshot => ({
  nodes,
  edges,
  books,
});
/**
 * Ada touches three of the four edges, and each gets its wording differently: from the relation,
 * from its own label, or from the tag assignment. Cass hangs on Bram alone, so she is the node
 * that must vanish when the view is narrowed to Ada's direct connections.
 */
const coast = snapshot(
  [
    node('Ada'),
    node('Bram'),
    node('Cass'),
    node('Moor', 'location'),
    node('salt', 'tag', { tagColorKey: 'blue' }),
  ],
  [
    edge('Ada', 'Bram', { relation: 'part_of' }),
    edge('Bram', 'Cass'),
    edge('location:Moor', 'Ada', { label: 'her home' }),
    edge('tag:salt', 'Ada', { kind: 'tag-assignment' }),
  ],
);
/**
 * The parameters are unused but typed, so that replacements can read the book id and the
 * assertions can check all three arguments.
 */
const load = vi.fn(async (_workspace: string, _bookId?: string | null, _references?: boolean) => coast);
const calls = {
  onTagNavigate: vi.fn(),
  onGraphNodeNavigate: vi.fn(async () => {}),
  onReferenceNavigate: vi.fn(),
  onFocusHandled: vi.fn(),
  onOpenPlugins: vi.fn(),
};
const page = (properties: Partial<Parameters<typeof GraphViewPage>[0]> = {}) => (
  <GraphViewPage workspacePath="/w" tagsEnabled focusEntity={null} {...calls} {...properties} />
);

beforeEach(() => {
  vi.clearAllMocks();
  // Clearing the mocks forgets their calls, not an implementation set by a test. Without this line
  // the never-answered promises of the two-books test would leak into the tests after it.
  load.mockImplementation(async () => coast);
  Object.assign(window, { lorewick: { graph: { getWorkspaceSnapshot: load } } });
});

const shown = () =>
  [...document.querySelectorAll('[data-graph-node]')].map((disc) => disc.getAttribute('data-graph-node'));
/**
 * Gives undefined when nothing is selected. Asking for both attributes keeps other pressed buttons
 * out.
 */
const selected = () =>
  document.querySelector('[aria-pressed="true"][data-graph-node]')?.getAttribute('data-graph-node');
const bar = () => document.querySelector('[aria-label="Selected story element"]');
const search = async (text: string) => {
  await enter(field('Search graph'), text);
  field('Search graph').focus();
  await press('Enter');
};

test('a node is found, shows its connections and its surroundings, and opens', async () => {
  await drawPage(page());
  await search('ada');
  expect(selected()).toBe('character:Ada');
  const connections = [...(bar()?.querySelectorAll('li') ?? [])].map((item) => item.textContent);
  // Text content runs the name and the wording together, so "Bram" and "Part of" become "BramPart
  // of".
  expect(connections).toEqual(['BramPart of', 'Moorher home', 'saltTagged with']);
  await click(button('Direct connections'));
  expect(shown()).toEqual(['character:Ada', 'character:Bram', 'location:Moor', 'tag:salt']);
  await click(button('Open entity'));
  expect(calls.onGraphNodeNavigate).toHaveBeenCalledWith(coast.nodes[0]);
  // A click on a connection moves the selection to that node. Opening it now must take the tag
  // route, which gets the bare id instead of the whole node.
  await click(button('saltTagged with'));
  await click(button('Open entity'));
  expect(calls.onTagNavigate).toHaveBeenCalledWith('salt');
  await click(button('Clear selection'));
  // Clearing the selection must also lift the restriction to direct connections, so all five nodes
  // return.
  expect(shown()).toHaveLength(5);
});

test('hiding the type of the selected node ends the selection', async () => {
  await drawPage(page());
  await search('moor');
  await click(button('Direct connections'));
  // The label's text is the type followed by its number of nodes, here the single location Moor.
  const location = [...document.querySelectorAll('label')].find((label) => label.textContent === 'Location1');
  await click(location?.control as HTMLElement);
  expect(bar()).toBeNull();
  // Four means that the restriction ended with the selection. Had it stayed on Moor's
  // surroundings, at most Ada would be left.
  expect(shown()).toHaveLength(4);
  const filters = document.querySelector('summary');
  await click(filters as HTMLElement);
  await click(button('Hide all'));
  expect(document.body.textContent).toContain('Nothing visible');
  // Hiding everything also switches off the references, which are part of the request and so cause
  // another load.
  expect(load).toHaveBeenLastCalledWith('/w', undefined, false);
  await press('Escape');
  expect(document.querySelector('details[open]')).toBeNull();
  // Escape has to hand the focus back to the summary that opened the filters.
  expect(document.activeElement).toBe(filters);
});

test('of two books chosen quickly only the second is ever shown', async () => {
  await drawPage(page());
  // Keeps the resolver of each request under its book id, so the test decides which answer arrives
  // first.
  const answers = new Map<string, (graph: WorkspaceGraphSnapshot) => void>();
  load.mockImplementation((_, bookId) => new Promise((resolve) => answers.set(bookId ?? '', resolve)));
  await enter(field('Filter by book'), 'Ebb');
  await enter(field('Filter by book'), 'Flood');
  // Nothing has been answered yet, and the graph of the previous filter must already be gone.
  expect(shown()).toEqual([]);
  await act(async () => answers.get('Flood')?.(snapshot([node('Finn')])));
  // Ebb was asked for first but answers last. Its late graph must not replace Flood's.
  await act(async () => answers.get('Ebb')?.(snapshot([node('Elio')])));
  expect(shown()).toEqual(['character:Finn']);

  // Another workspace starts without a book filter.
  await redraw(page({ workspacePath: '/other' }));
  expect(load).toHaveBeenLastCalledWith('/other', undefined, true);
  expect(field('Filter by book').value).toBe('');
});

test('a failure is told, and a change of the tags loads again and keeps the selection', async () => {
  // Only the first load fails. The next one falls back to the implementation set in `beforeEach`.
  load.mockRejectedValueOnce(new Error('Graph workspace changed.'));
  await drawPage(page());
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('Graph workspace changed.');
  const announce = (workspacePath: string) =>
    act(async () => window.dispatchEvent(new CustomEvent(TAG_CHANGED_EVENT, { detail: { workspacePath } })));
  await announce('/other');
  // The one call is the failed first load: an event that names another workspace must not cause a
  // second.
  expect(load).toHaveBeenCalledTimes(1);
  await announce('/w');
  expect(document.querySelector('[role="alert"]')).toBeNull();
  await search('cass');
  await announce('/w');
  expect(selected()).toBe('character:Cass');
});

test('the record from which the graph was opened is selected as soon as it is there', async () => {
  // The first graph lacks Bram, so the request to focus him has to stay open until the refresh
  // brings `coast`.
  load.mockResolvedValueOnce(snapshot([node('Ada')]));
  await drawPage(page({ focusEntity: { type: 'character', id: 'Bram' } }));
  expect(calls.onFocusHandled).not.toHaveBeenCalled();
  await click(button('Refresh'));
  expect(selected()).toBe('character:Bram');
  expect(calls.onFocusHandled).toHaveBeenCalled();
});
