import { expect } from 'vitest';
import type { ContributorSaveInput } from '../../shared/records';
import { expectRefused, test } from './testStory';

test('A contributor is replaced whole, with only the roles and links that are known', async ({ story }) => {
  const { author } = await story.saveAuthor({
    projectId: 'p',
    name: ' ',
    role: 'custom',
    customRole: ' Muse ',
    entityKind: 'organization',
    bio: 'x',
    socialLinks: { twitter: ' @ann ', myspace: 'ann' } as ContributorSaveInput['socialLinks'],
  });
  expect(author).toMatchObject({ name: 'Unnamed Author', customRole: 'Muse', entityKind: 'organization' });
  expect(author.socialLinks).toEqual({ twitter: '@ann' });
  const reset = {
    role: 'author',
    customRole: '',
    entityKind: 'person',
    bio: '',
    socialLinks: {},
    website: null,
  };
  const { id } = author;
  const { author: changed } = await story.saveAuthor({ id, projectId: 'p', name: 'Ann' });
  expect(changed).toMatchObject(reset);
  const foreign = { id, projectId: 'q', name: 'Ann' };
  await expectRefused(story, () => story.saveAuthor(foreign), 'Contributor does not belong to this project.');
});

test('A document credits each contributor of its own project once', async ({ story }) => {
  const make = async (projectId: string, name: string) =>
    (await story.saveAuthor({ projectId, name })).author.id;
  const [bob, alice, stranger] = [await make('p', 'bob'), await make('p', 'Alice'), await make('q', 'Zoe')];
  expect(story.getAuthors('p').map(({ name }) => name)).toEqual(['Alice', 'bob']);

  const credit = (...authorIds: string[]) => story.setDocumentAuthors({ documentId: 'a', authorIds });
  expect((await credit(bob, alice, bob)).authorIds).toEqual([bob, alice].sort());
  await expectRefused(
    story,
    () => credit(alice, stranger),
    'Contributors and books must belong to the same project.',
  );
  await expectRefused(story, () => credit('gone'), 'Author not found: gone');

  await story.deleteAuthor({ authorId: bob });
  expect(story.getDocumentAuthorIds('a')).toEqual([alice]);
  expect(story.getAuthorDocumentIds(bob)).toEqual([]);
  expect(story.getAuthorDocumentLinksByProject('p')).toEqual([{ authorId: alice, documentId: 'a' }]);
  expect((await credit()).authorIds).toEqual([]);
});
