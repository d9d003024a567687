import { rename } from 'node:fs/promises';
import { describe, expect } from 'vitest';
import type { ReferenceListInput, ReferenceSaveInput } from '../../../shared/records';
import { openAgain, tamper, test } from '../../database/testWorkspace';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';

/** Two books, "b" with the character "c" and "b2" with nobody. */
const fill = (ws: LorewickDatabase) =>
  tamper(
    ws,
    `INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Salt', '', '');
     INSERT INTO documents (id, project_id, type, title, created_at, updated_at) VALUES
       ('b', 'p', 'manuscript', 'Salt', '', ''), ('b2', 'p', 'manuscript', 'Tar', '', ''),
       ('n', 'p', 'note', 'Idea', '', '');
     INSERT INTO characters (id, project_id, manuscript_id, name, created_at, updated_at) VALUES
       ('c', 'p', 'b', 'Ann', '', '');`,
  );

const save = (ws: LorewickDatabase, input: Partial<ReferenceSaveInput>) =>
  ws.getReferenceLibrary().save({
    workspacePath: ws.workspacePath,
    type: 'phrase',
    content: 'by and by',
    title: '',
    source: '',
    attribution: '',
    context: '',
    favorite: false,
    bookIds: [],
    ...input,
  });

const find = (ws: LorewickDatabase, input: Partial<ReferenceListInput>) =>
  ws
    .getReferenceLibrary()
    .list({
      workspacePath: ws.workspacePath,
      kind: 'workspace',
      sort: 'title',
      ...input,
    } as ReferenceListInput)
    .entries.map(({ displayTitle }) => displayTitle);

const mention = (bookId: string) =>
  `<p>Ask <span data-reference-mention="true" data-entity-type="character" data-entity-id="c"
     data-project-id="p" data-manuscript-id="${bookId}">Ann</span></p>`;

describe('The reference library', () => {
  test('finds entries by any of their words, by book and by favourite', async ({ ws }) => {
    await fill(ws);
    await save(ws, { title: 'Half', content: '50% off', favorite: true });
    await save(ws, { title: 'Word', content: '<p>Λόγος</p>', contentFormat: 'html', bookIds: ['b', 'b'] });
    expect(find(ws, {})).toEqual(['Half', 'Word']);
    expect(find(ws, { query: ' 0% ' })).toEqual(['Half']);
    expect(find(ws, { query: '5_%' })).toEqual([]);
    expect(find(ws, { query: 'ΛΌΓΟΣ' })).toEqual(['Word']);
    expect(find(ws, { query: 'λογος' })).toEqual(['Word']);
    expect(find(ws, { favorites: true })).toEqual(['Half']);
    expect(find(ws, { association: 'unassociated' })).toEqual(['Half']);
    expect(find(ws, { kind: 'book', projectId: 'p', manuscriptId: 'b' } as ReferenceListInput)).toEqual([
      'Word',
    ]);
    expect(() => find(ws, { association: 'n' })).toThrow('Invalid Reference association filter.');
    expect(find(ws, { limit: 0, offset: 1 })).toEqual(['Word']);

    await tamper(ws, "DELETE FROM documents WHERE id = 'b'");
    expect(find(await openAgain(ws), { association: 'unassociated' })).toEqual(['Half', 'Word']);
  });

  test('lets an entry mention who is in its books, and keeps the mention when they leave', async ({ ws }) => {
    await fill(ws);
    const { workspacePath } = ws;
    const library = ws.getReferenceLibrary();
    const [offered] = library.mentions({ workspacePath, bookIds: ['b', 'b2'], query: 'an' });
    expect(offered).toMatchObject({ label: 'Ann', entityId: 'c', manuscriptId: 'b', bookTitle: 'Salt' });

    const html = { contentFormat: 'html', content: mention('b') } as const;
    await expect(save(ws, { ...html, bookIds: ['b2'] })).rejects.toThrow('Invalid Reference mention target.');
    const saved = await save(ws, { ...html, bookIds: ['b'] });
    const target = { projectId: 'p', manuscriptId: 'b', entityType: 'character', entityId: 'c' } as const;
    expect(library.resolveMention({ workspacePath, target })).toEqual({ ...target, label: 'Ann' });

    await tamper(ws, "DELETE FROM characters WHERE id = 'c'");
    expect(library.resolveMention({ workspacePath, target })).toBeNull();
    const changed = await save(ws, { ...html, id: saved.id, title: 'Who', bookIds: [] });
    expect(changed).toMatchObject({ title: 'Who', content: saved.content, createdAt: saved.createdAt });
  });

  test.for<[string, Partial<ReferenceSaveInput>]>([
    ['content', { contentFormat: 'html', content: '<p> </p><img src="x">' }],
    ['content', { content: 'x'.repeat(65_537) }],
    ['metadata', { title: 'x'.repeat(1025) }],
    ['book', { bookIds: ['n'] }],
  ])('refuses an entry whose %s cannot be kept', async ([what, input], { ws }) => {
    await fill(ws);
    await expect(save(ws, input)).rejects.toThrow(`Invalid Reference ${what}.`);
    expect(find(ws, {})).toEqual([]);
  });

  test('is as before after a save that could not be written', async ({ ws }) => {
    const { id } = await save(ws, { title: 'Kept' });
    await rename(ws.workspacePath, `${ws.workspacePath}-away`);
    await expect(save(ws, { id, title: 'Lost' })).rejects.toThrow('ENOENT');
    await rename(`${ws.workspacePath}-away`, ws.workspacePath);
    expect(find(ws, {})).toEqual(['Kept']);
    await save(ws, { id, title: 'Next' });
    expect(find(ws, {})).toEqual(['Next']);
  });
});
