import { describe, expect } from 'vitest';
import type { GraphNode, GraphSnapshot } from '../../shared/records';
import { tamper } from '../database/testWorkspace';
import { test } from '../storybible/testStory';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';

/*
 * Adds to the story of testStory.ts: Ann knows the inn (both in book A), Bo (all books) appears in chapters of A and B,
 * the note "n" belongs to chapter "a1". Items: "ring" in A, "rope" in no book.
 */
const GRAPH = `
  INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, relation, created_at, updated_at)
  VALUES ('l1', 'p', 'character', 'ann', 'location', 'inn', 'related', '3', ''),
    ('l2', 'p', 'character', 'bo', 'document', 'a1', 'appears_in', '2', ''),
    ('l3', 'p', 'document', 'b1', 'character', 'bo', 'about', '1', ''),
    ('l4', 'p', 'character', 'ann', 'secret', 'gone', 'related', '0', '');
  UPDATE documents SET parent_id = 'a1', note_color = 'rose', tags = 'sea,, salt , wind, rain' WHERE id = 'n';
  INSERT INTO items (id, project_id, manuscript_id, name, created_at, updated_at) VALUES
    ('ring', 'p', 'a', 'Ring', '', ''), ('rope', 'p', NULL, 'Rope', '', '');`;

const mention = (id: string, manuscriptId = 'a') =>
  `<span data-reference-mention="true" data-entity-type="character" data-entity-id="${id}" data-project-id="p"
    data-manuscript-id="${manuscriptId}">x</span>`;

const saveReference = (ws: LorewickDatabase, title: string, content: string, bookIds: string[]) =>
  ws.getReferenceLibrary().save({
    workspacePath: ws.workspacePath,
    type: 'phrase',
    title,
    content,
    contentFormat: 'html',
    source: '',
    attribution: '',
    context: '',
    favorite: false,
    bookIds,
  });

const ids = ({ nodes }: GraphSnapshot) => nodes.map(({ id }) => id);
const edges = (graph: GraphSnapshot) =>
  graph.edges.map(({ sourceId, relation, targetId }) => `${sourceId} ${relation} ${targetId}`);
const find = ({ nodes }: GraphSnapshot, wanted: string): GraphNode | undefined =>
  nodes.find(({ id }) => id === wanted);

describe('The graph of a project', () => {
  test('shows linked records and notes, each as its type is drawn', async ({ story }) => {
    await tamper(story, GRAPH);
    const graph = story.getGraphSnapshot('p');
    expect(ids(graph)).toEqual(['ann', 'bo', 'n', 'inn', 'a1', 'b1']); // nodes with equal labels keep their order
    expect(edges(graph)).toEqual(['ann related inn', 'bo appears_in a1', 'b1 about bo', 'n part_of a1']);
    expect(find(graph, 'n')).toEqual({
      id: 'n',
      type: 'document',
      label: 'Idea',
      subtitle: 'note · sea, salt, wind',
      color: '#fb7185',
    });
    expect(find(graph, 'ann')).toMatchObject({ subtitle: 'supporting', color: expect.stringMatching(/^#/) });
  });

  test('draws a note and its parent once, whichever way they are linked', async ({ story }) => {
    await tamper(story, GRAPH);
    await story.createLink({
      projectId: 'p',
      sourceType: 'document',
      sourceId: 'a1',
      targetType: 'document',
      targetId: 'n',
    });
    const joined = edges(story.getGraphSnapshot('p')).filter((edge) => /\bn\b/.test(edge));
    expect(joined).toEqual(['a1 related n']);
  });

  test('narrows to a book with its own items and what its references mention', async ({ story }) => {
    await tamper(story, GRAPH);
    expect(ids(story.getGraphSnapshot('p', 'a')).sort()).toEqual(['a1', 'ann', 'bo', 'inn', 'n', 'ring']);
    await tamper(story, `DELETE FROM links WHERE id = 'l1'`);
    expect(ids(story.getGraphSnapshot('p', 'a')).sort()).toEqual(['a1', 'bo', 'n', 'ring']);
    const { id } = await saveReference(story, '', `<p>${mention('ann')} ${mention('ann')}</p>`, ['a', 'b']);
    const graph = story.getGraphSnapshot('p', 'a', true);
    expect(ids(graph).sort()).toEqual(['a1', 'ann', 'bo', id, 'n', 'ring'].sort());
    expect(edges(graph).filter((edge) => edge.startsWith(id))).toEqual([`${id} mentions ann`]);
    expect(edges(story.getGraphSnapshot('p', 'b', true)).some((edge) => edge.startsWith(id))).toBe(false);
    expect(() => story.getGraphSnapshot('p', 'a1')).toThrow('Invalid Graph book scope.');
  });
});

describe('The graph of the workspace', () => {
  test('holds every record and the books that it belongs to', async ({ story }) => {
    await tamper(story, GRAPH);
    const { id } = await saveReference(story, `Long\n ${'x'.repeat(80)}`, mention('bo'), ['a', 'c']);
    const graph = story.getWorkspaceGraphSnapshot(story.workspacePath);
    const books = (wanted: string) => find(graph, wanted)?.books?.map((book) => book.id);
    expect(ids(graph).sort()).toEqual(
      [
        'a',
        'a1',
        'b',
        'b1',
        'n',
        'c',
        'town',
        'inn',
        'port',
        'world',
        'moon',
        'ann',
        'bo',
        'ring',
        'rope',
        id,
      ].sort(),
    );
    expect(graph.books.map((book) => book.id)).toEqual(['a', 'b', 'c']);
    expect([books('bo'), books('town'), books('world'), books('n'), books(id)]).toEqual([
      ['a', 'b'],
      ['a'],
      [],
      ['a'],
      ['a', 'c'],
    ]);
    expect(find(graph, 'b1')).toMatchObject({ projectId: 'p', manuscriptId: 'b', documentType: 'chapter' });
    expect(find(graph, 'moon')).toMatchObject({ projectId: 'q', manuscriptId: 'c' });
    const reference = find(graph, id);
    expect(reference).toMatchObject({ manuscriptId: null, label: `Long ${'x'.repeat(74)}...` });
    expect(reference).not.toHaveProperty('projectId');
  });

  test('narrows to one book, and answers only for the open workspace', async ({ story }) => {
    await tamper(story, GRAPH);
    const graph = story.getWorkspaceGraphSnapshot(story.workspacePath, 'a');
    expect(ids(graph).sort()).toEqual(['a', 'a1', 'ann', 'bo', 'inn', 'n', 'ring', 'town']);
    expect(graph.books).toHaveLength(3);
    expect(() => story.getWorkspaceGraphSnapshot('/elsewhere')).toThrow('Graph workspace changed.');
    expect(() => story.getWorkspaceGraphSnapshot(story.workspacePath, 'a1')).toThrow(
      'Invalid Graph book filter.',
    );
  });

  test('shows tags while they are switched on', async ({ story }) => {
    const { workspacePath } = story;
    const tag = async (name: string, entityId?: string) => {
      const { id } = await story.getTags().createTag({ workspacePath, name, colorKey: 'teal' });
      const owner = { entityType: 'character' as const, projectId: 'p', entityId: entityId ?? '' };
      if (entityId)
        await story.getTags().saveAssignments({ workspacePath, owner, expectedIds: [], tagIds: [id] });
      return id;
    };
    const [hero, unused] = [await tag('hero', 'ann'), await tag('unused')];
    await story.setPluginEnabled({ pluginId: 'tags', enabled: true });
    const whole = story.getWorkspaceGraphSnapshot(workspacePath);
    expect(find(whole, hero)).toMatchObject({
      type: 'tag',
      label: 'hero',
      tagColorKey: 'teal',
      books: [{ id: 'a' }],
    });
    expect(edges(whole)).toEqual([`${hero} tagged ann`]);
    expect(find(whole, unused)?.books).toEqual([]);
    expect(ids(story.getWorkspaceGraphSnapshot(workspacePath, 'a'))).not.toContain(unused);
    expect(ids(story.getWorkspaceGraphSnapshot(workspacePath, 'b'))).not.toContain(hero);
    await story.setPluginEnabled({ pluginId: 'tags', enabled: false });
    expect(ids(story.getWorkspaceGraphSnapshot(workspacePath))).not.toContain(hero);
  });

  test('tells where a record belongs', async ({ story }) => {
    await tamper(story, GRAPH);
    const resolve = (type: string, id: string) => story.resolveGraphNode(story.workspacePath, type, id);
    const { nodes } = story.getWorkspaceGraphSnapshot(story.workspacePath);
    expect(nodes.length).toBeGreaterThan(10);
    expect(nodes.map(({ type, id }) => resolve(type, id))).toEqual(nodes);
    expect([resolve('location', 'ann'), resolve('tag', 'ann'), resolve('constructor', 'ann')]).toEqual([
      null,
      null,
      null,
    ]);
  });
});
