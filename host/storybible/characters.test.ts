import { describe, expect } from 'vitest';
import type { CharacterSaveInput } from '../../shared/records';
import { blankCharacter } from '../../shared/storybible/recordFields';
import { openAgain, tamper } from '../database/testWorkspace';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { expectRefused, test } from './testStory';

const ANN: CharacterSaveInput = {
  ...blankCharacter,
  projectId: 'p',
  name: ' Ann ',
  role: 'mentor',
  biography: 'Born at sea.',
  color: '#fff',
};

const save = async (ws: LorewickDatabase, input: Partial<CharacterSaveInput>) =>
  (await ws.saveCharacter({ ...ANN, ...input })).character;

describe('A character', () => {
  test('is replaced whole by a save, and is on disk afterwards', async ({ story }) => {
    const made = await save(story, { age: '30', storyStatus: 'dead', customFields: { ship: 'Salt' } });
    expect(made).toMatchObject({
      name: 'Ann',
      age: '30',
      storyStatus: 'dead',
      customFields: { ship: 'Salt' },
    });
    const changed = await save(story, { id: made.id, name: '  ' });
    expect(changed).toMatchObject({
      name: 'Unnamed Character',
      age: '',
      storyStatus: 'alive',
      customFields: {},
      createdAt: made.createdAt,
      canonicalTags: [],
    });
    expect((await openAgain(story)).getCharacterById(made.id)).toEqual(changed);
  });

  test('stands in the list by its role, then by its age', async ({ story }) => {
    await tamper(story, "UPDATE characters SET role = 'narrator'");
    for (const role of [
      'minor',
      'supporting',
      'mentor',
      'love_interest',
      'antagonist',
      'protagonist',
    ] as const) {
      await save(story, { name: role, role });
    }
    expect(story.getCharacters('p').map(({ name }) => name)).toEqual([
      'protagonist',
      'antagonist',
      'love_interest',
      'mentor',
      'supporting',
      'minor',
      'Ann',
      'Bo',
    ]);
    expect(story.getLatestCharacter('p').name).toBe('protagonist');
    expect(() => story.getLatestCharacter('q')).toThrow('No characters found.');
  });

  test.for<[string, Partial<CharacterSaveInput>, string]>([
    ['that is gone', { id: 'gone' }, 'Character not found: gone'],
    ['of another project', { id: 'ann', projectId: 'q' }, 'Character does not belong to this project.'],
    ['of a missing project', { projectId: 'gone' }, 'Project not found.'],
    ['of a missing book', { manuscriptId: 'gone' }, 'Book not found in this project.'],
    ['of a chapter', { manuscriptId: 'a1' }, 'Book not found in this project.'],
    ['of a foreign book', { manuscriptId: 'c' }, 'Book not found in this project.'],
    ['who lives in another book', { manuscriptId: 'a', homeLocationId: 'port' }, 'LOCATION_SCOPE_INVALID'],
    ['of no book who lives in one', { homeLocationId: 'town' }, 'LOCATION_SCOPE_INVALID'],
    ['who lives in another project', { homeLocationId: 'moon' }, 'LOCATION_SCOPE_INVALID'],
    ['without a role', { role: undefined }, ':role'],
  ])('%s is refused', async ([, input, message], { story }) => {
    await expectRefused(story, () => save(story, input), message);
  });

  test('keeps a home that went out of reach until home or book change', async ({ story }) => {
    await tamper(story, "UPDATE characters SET home_location_id = 'port'");
    const ann = { id: 'ann', manuscriptId: 'a', homeLocationId: 'port' };
    expect(await save(story, { ...ann, name: 'Anna' })).toMatchObject({
      name: 'Anna',
      homeLocationId: 'port',
    });
    await expectRefused(story, () => save(story, { ...ann, manuscriptId: null }), 'LOCATION_SCOPE_INVALID');
    expect(await save(story, { ...ann, homeLocationId: 'world' })).toMatchObject({ homeLocationId: 'world' });
  });

  test('is not saved when its tags were changed meanwhile', async ({ story }) => {
    const { workspacePath } = story;
    const tag = await story.getTags().createTag({ workspacePath, name: 'Crew', colorKey: 'red' });
    const edit = (entityId: string | null, expectedIds: string[]) => ({
      workspacePath,
      owner: { entityType: 'character' as const, projectId: 'p', entityId },
      expectedIds,
      tagIds: [tag.id],
    });
    const made = await save(story, { tagEdit: edit(null, []) });
    expect(made.canonicalTags).toEqual([tag]);
    const change = { id: made.id, name: 'Lost', tagEdit: edit(made.id, []) };
    await expectRefused(story, () => save(story, change), 'TAGS_ASSIGNMENT_CONFLICT');
  });

  test('takes its links with it', async ({ story }) => {
    const link = (sourceId: string, targetId: string) =>
      story.createLink({
        projectId: 'p',
        sourceType: 'character',
        sourceId,
        targetType: 'character',
        targetId,
      });
    await link('ann', 'bo');
    await link('bo', 'bo');
    expect((await story.deleteCharacter({ characterId: 'ann' })).map(({ id }) => id)).toEqual(['bo']);
    expect(story.getProjectLinks('p').map(({ sourceId, targetId }) => [sourceId, targetId])).toEqual([
      ['bo', 'bo'],
    ]);
    await expectRefused(
      story,
      () => story.deleteCharacter({ characterId: 'ann' }),
      'Character not found: ann',
    );
  });
});
