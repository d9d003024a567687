/*
 * Tests saving, moving and deleting locations through a story workspace that each test receives as
 * a fixture. Project p starts with town and its child inn in book a, port in book b, and world in
 * no book; moon belongs to another project. The helpers supply valid defaults, so a case states
 * only what it changes. States that the operations would refuse to create are set up with raw SQL
 * through `tamper`.
 */
import { describe, expect } from 'vitest';
import type { LocationMoveInput, LocationSaveInput } from '../../../shared/records';
import { tamper } from '../../database/testWorkspace';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { expectRefused, test } from '../testStory';

const TEXTS = {
  locationType: 'town',
  description: '',
  atmosphere: '',
  rules: '',
  tags: '',
  color: '',
} as const;

/**
 * Creates a location, or updates one if the input has an id. The input is spread last, so it
 * replaces the defaults.
 */
const make = async (ws: LorewickDatabase, input: Partial<LocationSaveInput>) =>
  (await ws.saveLocation({ projectId: 'p', name: 'New', ...TEXTS, ...input })).location;

/**
 * Without overrides this puts town at the top level of book a.
 */
const move = (ws: LorewickDatabase, input: Partial<LocationMoveInput>) =>
  ws.moveLocation({
    projectId: 'p',
    locationId: 'town',
    manuscriptId: 'a',
    parentLocationId: null,
    ...input,
  });

/**
 * Maps each id to "book/parent". A null becomes the word, so 'null/null' is a top-level place of
 * no book.
 */
const places = (ws: LorewickDatabase) =>
  Object.fromEntries(
    ws.getLocations('p').map((place) => [place.id, `${place.manuscriptId}/${place.parentLocationId}`]),
  );

/**
 * The checks of a proposed hierarchy add a reason after the colon; `deleteLocation` throws the
 * code alone.
 */
const INVALID = 'LOCATION_HIERARCHY_INVALID: ';
const WRONG_BOOK = `${INVALID}Parent location must belong to the same book scope.`;
const CHILDREN_STAY = `${INVALID}Move child locations before changing this location to another book scope.`;
const INSIDE_ITSELF = `${INVALID}A location cannot be moved inside itself or one of its descendants.`;
const NO_PARENT = `${INVALID}Parent location was not found in this project.`;

describe('A location', () => {
  test('keeps what a save leaves out', async ({ story }) => {
    const made = await make(story, {
      name: ' Bay ',
      scale: 'wide',
      customFields: { tide: 3 },
      timelineEventIds: ['e'],
    });
    // The name is trimmed, and fields that were not given receive their defaults.
    expect(made).toMatchObject({ name: 'Bay', placeStatus: 'intact', economy: '' });
    const { location, locations } = await story.saveLocation({ id: made.id, projectId: 'p', name: 'Cove' });
    // Only the name and the update time may differ, so scale, custom fields and listed events must
    // survive the second save.
    expect(location).toEqual({ ...made, name: 'Cove', updatedAt: location.updatedAt });
    expect(locations.map(({ name }) => name)).toEqual(['Cove', 'Inn', 'Port', 'Town', 'World']);
  });

  test('needs no more than a name', async ({ story }) => {
    // Calls the operation directly because `make` would fill in the texts itself.
    const { location } = await story.saveLocation({ projectId: 'p', name: 'Bay' });
    expect(location).toMatchObject({ name: 'Bay', locationType: 'other', atmosphere: '', color: '#22d3ee' });
  });

  // Each row holds the end of the test's title, the input laid over the defaults of `make`, and
  // the expected message. A row with an id tests an update, one without tests a new location.
  test.for<[string, Partial<LocationSaveInput>, string]>([
    ['without a name', { name: ' ' }, 'LOCATION_NAME_REQUIRED'],
    ['that is gone', { id: 'gone' }, 'Location not found: gone'],
    ['in a missing project', { projectId: 'gone' }, 'LOCATION_OWNER_CHANGED'],
    ['in a chapter', { manuscriptId: 'a1' }, 'LOCATION_SCOPE_INVALID'],
    ['in a foreign book', { manuscriptId: 'c' }, 'LOCATION_SCOPE_INVALID'],
    ['of another project', { id: 'moon', manuscriptId: null }, 'Location does not belong to this project.'],
    ['below a place of no book', { manuscriptId: 'a', parentLocationId: 'world' }, WRONG_BOOK],
    ['below a missing place', { parentLocationId: 'gone' }, NO_PARENT],
    ['below a place of another project', { parentLocationId: 'moon' }, NO_PARENT],
    ['below itself', { id: 'town', parentLocationId: 'town' }, INSIDE_ITSELF],
    ['below its own child', { id: 'town', parentLocationId: 'inn' }, INSIDE_ITSELF],
    ['that leaves its children', { id: 'town', manuscriptId: null }, CHILDREN_STAY],
    ['for a missing document', { linkDocumentId: 'gone' }, 'Document not found: gone'],
    ['for a foreign document', { linkDocumentId: 'c' }, 'LOCATION_SCOPE_INVALID'],
  ])('%s is refused', async ([, input, message], { story }) => {
    await expectRefused(story, () => make(story, input), message);
  });

  test('moves with all that is below it, and only what moves is new', async ({ story }) => {
    await move(story, { manuscriptId: 'b', parentLocationId: 'port' });
    // Inn follows town into book b but stays below town, since only the moved location gets a new
    // parent.
    expect(places(story)).toEqual({ town: 'b/port', inn: 'b/town', port: 'b/null', world: 'null/null' });
    const port = story.getLocationById('port');
    // Port became a parent, yet its own row was not written, so its time is still the empty one it
    // started with.
    expect(port.updatedAt).toBe('');
    // With `moveSubtree`, an omitted book and parent mean none, so town leaves book b and port,
    // and inn goes along.
    await make(story, { id: 'town', name: 'City', moveSubtree: true });
    expect(places(story)).toMatchObject({ town: 'null/null', inn: 'null/town' });
    await expectRefused(story, () => move(story, { parentLocationId: 'inn' }), INSIDE_ITSELF);
    // Moon exists, but a move looks for the location only among those of the given project.
    await expectRefused(
      story,
      () => move(story, { locationId: 'moon' }),
      'Location was not found in this project.',
    );
    await expectRefused(
      story,
      () => move(story, { manuscriptId: 'c' }),
      'Target book was not found in this project.',
    );
  });

  // Both arguments enter the SQL as they are, so a caller passes a quoted literal such as "'a'" or
  // the word NULL.
  const event = (book: string, place: string) =>
    `INSERT INTO timeline_events (id, project_id, manuscript_id, primary_location_id, title, created_at, updated_at)
     VALUES ('war', 'p', ${book}, ${place}, 'War', '', '');`;
  // Links inn, as the target, to the given record. Unlike `event`, this adds the quotes itself.
  const link = (type: string, id: string) =>
    `INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, created_at, updated_at)
     VALUES ('l', 'p', '${type}', '${id}', 'location', 'inn', '', '');`;

  // Each row gives a condition, the SQL that creates it, and whether town and inn may then enter
  // book b. A character of no book blocks the move if inn is their home, while an event of no book
  // that inn merely lists does not. A damaged event list counts as empty.
  test.for<[string, string, boolean]>([
    [
      'somebody of no book lives there',
      "UPDATE characters SET home_location_id = 'inn' WHERE id = 'bo'",
      false,
    ],
    ['an event of its old book happens there', event("'a'", "'inn'"), false],
    [
      'it lists an event of its old book',
      `${event("'a'", 'NULL')} UPDATE locations SET timeline_event_ids = '["war"]' WHERE id = 'inn'`,
      false,
    ],
    [
      'it lists an event of no book',
      `${event('NULL', 'NULL')} UPDATE locations SET timeline_event_ids = '["war"]' WHERE id = 'inn'`,
      true,
    ],
    ['it is linked to a chapter of its old book', link('document', 'a1'), false],
    ['it is linked to a chapter of its new book', link('document', 'b1'), true],
    ['it is linked to a note outside all books', link('document', 'n'), true],
    ['it is linked to a place that moves too', link('location', 'town'), true],
    ['its list of events is damaged', "UPDATE locations SET timeline_event_ids = '[' WHERE id = 'inn'", true],
  ])('goes into another book when %s: %s', async ([, sql, goes], { story }) => {
    await tamper(story, sql);
    // Town is the one named, but inn moves with it, so what refers to inn decides the outcome.
    const change = () => move(story, { manuscriptId: 'b' });
    if (goes) expect((await change()).location.manuscriptId).toBe('b');
    else await expectRefused(story, change, 'LOCATION_REFERENCED_SCOPE');
    // Leaving all books succeeds in every row, even after the move into book b was refused.
    expect((await move(story, { manuscriptId: null })).location.manuscriptId).toBe(null);
  });

  test('under a parent of another book can be edited where it is', async ({ story }) => {
    // Written directly, because a save would refuse a parent of no book for a place in book b.
    await tamper(story, "UPDATE locations SET parent_location_id = 'world' WHERE id = 'port'");
    const { location } = await story.saveLocation({ id: 'port', projectId: 'p', name: 'Harbour' });
    expect(location).toMatchObject({ name: 'Harbour', parentLocationId: 'world' });
    // The parent is the same as before, but the change of book makes the mismatch count.
    await expectRefused(
      story,
      () => story.saveLocation({ id: 'port', projectId: 'p', manuscriptId: 'a' }),
      WRONG_BOOK,
    );
  });

  test('is not written over a change that the editor has not seen', async ({ story }) => {
    const { workspacePath } = story;
    // By default `original` is read at the moment of the call, so the guard matches unless a test
    // passes something else.
    const save = (name: string, original = story.getLocationById('port'), path = workspacePath) =>
      story.saveLocation({ id: 'port', projectId: 'p', name, editGuard: { workspacePath: path, original } });
    const seen = story.getLocationById('port');
    await save('Harbour', seen);
    // `seen` was read before the rename to Harbour and no longer equals the stored record.
    await expectRefused(story, () => save('Quay', seen), 'LOCATION_CONFLICT');
    // Passing undefined selects the fresh record, which leaves the path as the only mismatch.
    await expectRefused(story, () => save('Quay', undefined, '/elsewhere'), 'LOCATION_OWNER_CHANGED');
    const editGuard = { workspacePath, original: seen };
    // A guard needs a stored location to compare with, and an input without an id has none.
    await expectRefused(story, () => make(story, { editGuard }), 'LOCATION_OWNER_CHANGED');
  });

  test('named while writing is linked to the document, and made only when it is new', async ({ story }) => {
    // Both spellings of town find the Town of book a. Port exists only in book b, so book a gets a
    // Port of its own.
    for (const name of ['TOWN', 'town', 'Port'])
      await make(story, { name, manuscriptId: 'a', linkDocumentId: 'a1' });
    expect(story.getLocations('p').map(({ name }) => name)).toEqual(['Inn', 'Port', 'Port', 'Town', 'World']);
    const links = story.getLinksForEntity({ projectId: 'p', entityType: 'document', entityId: 'a1' });
    // Three saves give two links, because the second save of town repeats the first one's link.
    expect(links).toHaveLength(2);
    expect(links[0]).toMatchObject({ relation: 'appears_in', sourceId: 'a1', targetType: 'location' });
  });

  // Each row pairs a strategy with the place where the child must end up; null means that the
  // deletion is refused.
  test.for([
    [undefined, null],
    ['move_to_parent', 'a/town'],
    ['make_top_level', 'a/null'],
  ] as const)(
    'leaves its children where the author wants them: %s',
    async ([childStrategy, place], { story }) => {
      // Gives inn a child, so that the deletion has something to preserve.
      const bar = await make(story, { manuscriptId: 'a', parentLocationId: 'inn' });
      const remove = () => story.deleteLocation({ locationId: 'inn', childStrategy });
      if (!place) {
        const question = 'Choose how to preserve this location’s sub-locations before deleting it.';
        await expectRefused(story, remove, question);
        return;
      }
      await remove();
      // Inn is gone, and bar keeps its book under either strategy.
      expect(places(story)).toEqual({ [bar.id]: place, town: 'a/null', port: 'b/null', world: 'null/null' });
    },
  );

  test('is not deleted while somebody lives there or another project depends on it', async ({ story }) => {
    const remove = (locationId: string) =>
      story.deleteLocation({ locationId, childStrategy: 'make_top_level' });
    await tamper(story, "UPDATE characters SET home_location_id = 'inn' WHERE id = 'ann'");
    // Ann blocks the deletion although a strategy for children was given.
    await expectRefused(story, () => remove('inn'), 'LOCATION_REFERENCED (Ann)');
    await tamper(story, "UPDATE characters SET home_location_id = 'inn' WHERE id = 'bo'");
    await move(story, { manuscriptId: null });
    // Town and inn are in no book now and would enter book a. Bo has no book and blocks that; Ann
    // is not named because she belongs to book a.
    await expectRefused(story, () => move(story, { manuscriptId: 'a' }), 'LOCATION_REFERENCED_SCOPE (Bo)');
    // Makes a place of another project a child of port, which the deletion of port would have to
    // change.
    await tamper(story, "UPDATE locations SET parent_location_id = 'port' WHERE id = 'moon'");
    await expectRefused(story, () => remove('port'), 'LOCATION_HIERARCHY_INVALID');
  });
});
