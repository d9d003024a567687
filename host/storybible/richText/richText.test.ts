import { describe, expect } from 'vitest';
import type { CharacterSaveInput, RichFieldEdit } from '../../../shared/records';
import { tamper } from '../../database/testWorkspace';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { expectRefused, test } from '../testStory';

const TEXTS = Object.fromEntries(
  [
    'description',
    'personality',
    'appearance',
    'goals',
    'fears',
    'flaws',
    'arc',
    'povNotes',
    'aliases',
    'tags',
    'color',
  ].map((name) => [name, '']),
) as unknown as CharacterSaveInput;

const resolve = (ws: LorewickDatabase, entityId = 'ann', manuscriptId: string | null = 'a') => {
  const { resolution } = ws.resolveEntityRichField({
    entityType: 'character',
    fieldKey: 'biography',
    entityId,
    projectId: 'p',
    manuscriptId,
  });
  if (!resolution) throw new Error('No state.');
  return resolution;
};

/** Saves the character Ann as her page does: with the state of the formatted field that the editor started from. */
const write = (
  ws: LorewickDatabase,
  html: string,
  change: Partial<RichFieldEdit> = {},
  input: Partial<CharacterSaveInput> = {},
) =>
  ws.saveCharacter({
    ...TEXTS,
    id: 'ann',
    projectId: 'p',
    manuscriptId: 'a',
    name: 'Ann',
    role: 'minor',
    biography: 'ignored',
    richField: {
      workspacePath: ws.workspacePath,
      originalManuscriptId: 'a',
      html,
      expected: resolve(ws).expected,
      ...change,
    },
    ...input,
  });

const mention = (type: string, id: string, projectId = 'p') =>
  `<p><span data-entity-mention="true" data-entity-type="${type}" data-entity-id="${id}" data-label="x" ` +
  `data-project-id="${projectId}">X</span></p>`;

const sidecars = (ws: LorewickDatabase) =>
  ws.database
    .rows("SELECT key, value FROM workspace_settings WHERE key LIKE 'entity_rich%' ORDER BY key")
    .map(({ key, value }) => [String(key), JSON.parse(String(value))] as const);

const CHANGED = 'Rich field changed. Reload before saving.';
const UNCONFIRMED = 'Explicit rich field recovery confirmation is required.';
const UNAVAILABLE = 'is unavailable in this scope.';

describe('A formatted field', () => {
  test('is read back as it was saved, beside its plain text', async ({ story }) => {
    await tamper(story, "UPDATE characters SET biography = NULL WHERE id = 'ann'");
    expect(resolve(story)).toMatchObject({ status: 'plain-only', value: '', plainValue: null });
    const { character } = await write(story, '<p>a</p><p><b>b</b></p>');
    expect(character.biography).toBe('a\nb');
    const saved = resolve(story);
    expect(saved).toMatchObject({
      status: 'rich-valid',
      inputFormat: 'html',
      value: '<p>a</p><p><strong>b</strong></p>',
      plainValue: 'a\nb',
    });
    const [[key, sidecar] = []] = sidecars(story);
    expect(key).toBe('entity_rich_text:["character","ann","biography"]');
    expect(sidecar).toMatchObject({ formatVersion: 1, owner: { projectId: 'p', entityCreatedAt: '' } });

    await write(story, '<p>a</p><p><b>b</b></p>');
    await expectRefused(story, () => write(story, 'x', { expected: saved.expected }), CHANGED);
    expect((await write(story, '<p> </p><img src="x">')).character.biography).toBe('');
    expect(resolve(story).status).toBe('plain-only');
    expect(sidecars(story)).toEqual([]);
  });

  test.for([
    ['half a character', '<p>a\ud83d</p>', '<p>a\ufffd</p>'],
    ['nested headings', '<h2><div><h3>x</h3></div></h2>', '<h2></h2><h3>x</h3>'],
    ['a line feed of its own', '<pre>\n\nx</pre>', '<pre>\n\nx</pre>'],
    ['a carriage return', '<p>a&#13;b</p>', '<p>a\nb</p>'],
  ] as const)('is valid after a save with %s', async ([, html, value], { story }) => {
    await write(story, html);
    expect(resolve(story)).toMatchObject({ status: 'rich-valid', value });
  });

  test('of a new record is written with it', async ({ story }) => {
    const richField = { workspacePath: story.workspacePath, originalManuscriptId: null, html: '<p>New</p>' };
    const create = (change: object) =>
      write(story, '', {}, { id: undefined, manuscriptId: null, richField: { ...richField, ...change } });
    const { character } = await create({});
    expect(character.biography).toBe('New');
    expect(resolve(story, character.id, null).status).toBe('rich-valid');
    await expectRefused(
      story,
      () => create({ originalManuscriptId: undefined }),
      'Invalid new rich entity state.',
    );
  });

  test('that was changed elsewhere is replaced only when the author agrees, and a copy is kept', async ({
    story,
  }) => {
    await write(story, '<p>old</p>');
    await tamper(story, "UPDATE characters SET biography = 'plain' WHERE id = 'ann'");
    expect(resolve(story)).toMatchObject({ status: 'rich-stale', inputFormat: 'plain', value: 'plain' });
    await expectRefused(story, () => write(story, '<p>new</p>'), UNCONFIRMED);
    await write(story, '<p>new</p>', { confirmRecovery: true });
    expect(resolve(story).value).toBe('<p>new</p>');
    expect(
      sidecars(story)
        .map(([, { richHtml }]) => richHtml)
        .sort(),
    ).toEqual(['<p>new</p>', '<p>old</p>']);
    await story.deleteCharacter({ characterId: 'ann' });
    expect(sidecars(story)).toEqual([]);
  });

  test.for<[string, object, string]>([
    ['unsupported-version', { formatVersion: 3 }, 'a'],
    ['unsupported-version', { plainShadowHash: { algorithm: 'md5' } }, 'a'],
    ['malformed', { formatVersion: 1.5 }, 'a'],
    ['malformed', { revisionId: '' }, 'a'],
    ['malformed', { plainShadowHash: { algorithm: 'sha256', value: 'A'.repeat(64) } }, 'a'],
    ['malformed', { richHtml: '<p><b>a</b></p>' }, 'a'],
    ['malformed', { richHtml: '<p>b</p>' }, 'a'],
    ['malformed', { richHtml: `<p>a</p>${'<strong>'.repeat(1e5)}` }, 'a'],
    ['malformed', { richHtml: mention('character', 'ann', 'q'), formatVersion: 2 }, 'X'],
    ['rich-stale', { owner: { projectId: 'p', entityCreatedAt: 'before' } }, 'a'],
  ])('reads as %s (case %#)', async ([status, damage, text], { story }) => {
    await write(story, `<p>${text}</p>`);
    const [[key, sidecar] = []] = sidecars(story);
    const value = JSON.stringify({ ...sidecar, ...damage }).replaceAll("'", "''");
    await tamper(story, `UPDATE workspace_settings SET value = '${value}' WHERE key = '${key}'`);
    expect(resolve(story)).toMatchObject({ status, value: text });
  });

  test('mentions what its book may know, and keeps a mention whose record is gone', async ({ story }) => {
    for (const html of [mention('character', 'bo'), mention('document', 'n'), mention('document', 'a1')]) {
      await write(story, html);
    }
    expect(sidecars(story)[0]?.[1].formatVersion).toBe(2);
    for (const html of [
      mention('location', 'port'),
      mention('document', 'b1'),
      mention('character', 'gone'),
      mention('document', 'c', 'q'),
      mention('character', 'unavailable:x', 'q'),
    ]) {
      await expectRefused(story, () => write(story, html), UNAVAILABLE);
    }
    await write(story, mention('location', 'inn') + mention('item', 'unavailable:x'));
    await tamper(story, "DELETE FROM locations WHERE id = 'inn'");
    await write(story, `${mention('location', 'inn')}<p>more</p>`);
    await write(story, '<p>more</p>');
    await expectRefused(story, () => write(story, mention('location', 'inn')), UNAVAILABLE);
  });

  test.for<[string, Partial<RichFieldEdit>, string]>([
    ['of another workspace', { workspacePath: '/elsewhere' }, 'Rich field workspace changed.'],
    ['of another book', { originalManuscriptId: 'b' }, 'Rich field scope changed.'],
    ['without a known state', { expected: undefined }, CHANGED],
  ])('an edit %s is refused', async ([, change, message], { story }) => {
    await expectRefused(story, () => write(story, '<p>x</p>', change), message);
  });

  test('goes with its own record only', async ({ story }) => {
    await tamper(
      story,
      `INSERT INTO workspace_settings (key, value, updated_at) VALUES
         ('entity_rich_text:["character","ann","biography"]', '{}', ''),
         ('entity_rich_text_recovery:["character","ann","biography","r"]', '{}', ''),
         ('entity_rich_text:["character","anna","biography"]', '{}', ''),
         ('entity_rich_text:["character","ann","biography"', '{}', '')`,
    );
    await story.deleteCharacter({ characterId: 'ann' });
    expect(sidecars(story).map(([key]) => key)).toEqual([
      'entity_rich_text:["character","ann","biography"',
      'entity_rich_text:["character","anna","biography"]',
    ]);
  });
});
