import { describe, expect } from 'vitest';
import type { ItemSaveInput, LinkCreateInput, LinkEntityType } from '../../shared/records';
import { tamper } from '../database/testWorkspace';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { expectRefused, test } from './testStory';

const saveItem = (ws: LorewickDatabase, input: Partial<ItemSaveInput>) =>
  ws.saveItem({ projectId: 'p', manuscriptId: 'a', name: 'Ring', ...input });

/** The input for a link between two records, each given as "type id". */
const ends = (source: string, target: string): LinkCreateInput => {
  const [sourceType, sourceId] = source.split(' ') as [LinkEntityType, string];
  const [targetType, targetId] = target.split(' ') as [LinkEntityType, string];
  return { projectId: 'p', sourceType, sourceId, targetType, targetId };
};

const linkedTo = (ws: LorewickDatabase, entityType: LinkEntityType, entityId: string) =>
  ws.getLinksForEntity({ projectId: 'p', entityType, entityId });

describe('An item', () => {
  test('is found only in its own book, and keeps what a save leaves out', async ({ story }) => {
    const ring = await saveItem(story, { name: ' Ring ', aliases: 'a , b', status: 'lost' });
    expect(ring).toMatchObject({ name: 'Ring', aliases: 'a , b', status: 'lost', canonicalTags: [] });
    const saved = await saveItem(story, { id: ring.id, name: 'The Ring', history: 'old' });
    expect(saved).toEqual({ ...ring, name: 'The Ring', history: 'old', updatedAt: saved.updatedAt });
    const stored = story.database.first('SELECT custom_fields FROM items');
    expect(stored?.custom_fields).toBe(
      '{"appearance":"","history":"old","significance":"","status":"lost","notes":""}',
    );

    const shared = await saveItem(story, { manuscriptId: null, name: 'apple' });
    const names = (manuscriptId: string | null) =>
      story.listItems({ projectId: 'p', manuscriptId }).map(({ name }) => name);
    expect([names('a'), names('b'), names(null)]).toEqual([['The Ring'], [], ['apple']]);
    expect(story.getItemsByProject('p').map(({ name }) => name)).toEqual(['apple', 'The Ring']);
    expect(story.getItem({ projectId: 'p', manuscriptId: 'a', itemId: shared.id })).toBe(null);
  });

  test.for<[string, object, string]>([
    ['without a scope', { manuscriptId: undefined }, 'Invalid Item scope.'],
    ['in a missing project', { projectId: 'gone' }, 'Project not found.'],
    ['in a chapter', { manuscriptId: 'a1' }, 'Book not found in this project.'],
    ['in a foreign book', { manuscriptId: 'c' }, 'Book not found in this project.'],
    ['without a name', { name: ' ' }, 'Item name is required.'],
    ['with a null text', { status: null }, 'Invalid Item field.'],
    ['of another book', { id: 'ring', manuscriptId: 'b' }, 'Item not found in this book.'],
    ['with a missing image', { imageMediaId: 'gone' }, 'Media asset not found: gone'],
    ['with a number for an image', { imageMediaId: 7 }, 'Invalid entity image.'],
    ['with tags of elsewhere', { tagEdit: { workspacePath: '/elsewhere' } }, 'TAGS_WORKSPACE_CHANGED'],
  ])('%s is refused', async ([, input, message], { story }) => {
    await tamper(
      story,
      `INSERT INTO items (id, project_id, manuscript_id, name, created_at, updated_at)
       VALUES ('ring', 'p', 'a', 'Ring', '', '')`,
    );
    await expectRefused(story, () => saveItem(story, input), message);
  });
});

describe('A relationship', () => {
  test('is one for each pair, whichever end is named first', async ({ story }) => {
    const link = await story.createLink({ ...ends('character ann', 'location port'), relation: 'about' });
    expect(link).toMatchObject({ relation: 'about', label: null });
    const again = { ...ends('location port', 'character ann'), label: 'x' };
    expect(await story.createLink(again)).toEqual(link);
    expect(story.getProjectLinks('p')).toEqual([link]);

    const update = (change: object) => story.updateLink({ linkId: link.id, ...change });
    expect(await update({ label: 'home' })).toMatchObject({ relation: 'about', label: 'home' });
    expect(await update({ label: null, relation: 'part_of' })).toMatchObject({
      relation: 'part_of',
      label: 'home',
    });
    expect(await update({ label: '' })).toMatchObject({ label: '' });
    await story.deleteLink({ linkId: 'gone' });
    await story.deleteLink({ linkId: link.id });
    await expectRefused(story, () => update({}), `Link not found: ${link.id}`);
    const odd = ends('author x', 'character ann');
    await expectRefused(story, () => story.createLink(odd), 'Unsupported relationship entity type.');
  });

  test('of an item stays within its book, but a note reaches the books that it is linked to', async ({
    story,
  }) => {
    const [own, shared] = [
      `item ${(await saveItem(story, {})).id}`,
      `item ${(await saveItem(story, { manuscriptId: null })).id}`,
    ];
    const refused = 'Item relationships must belong to the same book.';
    const link = (source: string, target: string) => story.createLink(ends(source, target));
    for (const [source, target] of [
      [own, 'document a1'],
      ['character ann', own],
      [shared, 'character bo'],
      [shared, 'document n'],
    ] as const) {
      expect(await link(source, target)).toBeTruthy();
    }
    for (const [source, target] of [
      [own, 'document b1'],
      [own, 'character bo'],
      ['character gone', own],
      [own, 'location moon'],
      ['document n', own],
    ] as const) {
      await expectRefused(story, () => link(source, target), refused);
    }
    await link('document a', 'document n');
    const { id } = await link('document n', own);

    await story.deleteLink({ linkId: (await link('document a', 'document n')).id });
    expect(linkedTo(story, 'document', 'n').map((known) => known.id)).toContain(id);
  });

  test('that an older version made against the rule is not shown', async ({ story }) => {
    const ring = await saveItem(story, {});
    await tamper(
      story,
      `INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, created_at, updated_at) VALUES
         ('far', 'p', 'item', '${ring.id}', 'location', 'port', '1', ''),
         ('lost', 'p', 'character', 'gone', 'item', '${ring.id}', '2', ''),
         ('odd', 'p', 'author', 'x', 'character', 'ann', '3', ''),
         ('free', 'p', 'character', 'gone', 'location', 'port', '4', ''),
         ('near', 'p', 'item', '${ring.id}', 'character', 'ann', '5', '')`,
    );
    expect(story.getProjectLinks('p').map(({ id }) => id)).toEqual(['near', 'free']);
    expect(linkedTo(story, 'location', 'port').map(({ id }) => id)).toEqual(['free']);
    await story.deleteItem({ projectId: 'p', manuscriptId: 'a', itemId: ring.id });
    expect(story.database.number('SELECT count(*) FROM links')).toBe(2);
  });

  test('shows a character what belongs to its own book', async ({ story }) => {
    const titled = { projectId: 'p', title: 'x', description: '' };
    for (const manuscriptId of ['a', 'b', null]) {
      const { secret } = await story.saveSecret({ ...titled, manuscriptId });
      await story.createLink(ends('character ann', `secret ${secret.id}`));
      await story.createLink(ends(`secret ${secret.id}`, 'character bo'));
    }
    const { event } = await story.saveTimelineEvent({ ...titled, eventDate: '', title: 'War' });
    await story.createLink(ends(`timeline_event ${event.id}`, 'character ann'));
    await story.createLink(ends('character ann', 'document a1'));
    const targets = (characterId: string, projectId = 'p') =>
      story.getCharacterConnectionTargets({ projectId, characterId });
    expect(targets('ann')[0]).toEqual({
      id: event.id,
      type: 'timeline_event',
      projectId: 'p',
      manuscriptId: null,
      name: 'War',
    });
    expect(new Set(targets('ann').map(({ manuscriptId }) => manuscriptId))).toEqual(new Set([null, 'a']));
    expect(targets('bo').map(({ type }) => type)).toEqual(['secret', 'secret', 'secret']);
    expect(targets('ann', 'q')).toEqual([]);
  });
});
