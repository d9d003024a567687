/*
 * Checks which notes, research documents, characters and AI scopes go with a book. The tests share
 * one small project of two books and some loose documents, and none of them changes it, so their
 * order doesn't matter. Expected lists are in input order, since the functions filter and don't
 * sort.
 */
import { expect, test } from 'vitest';
import type { CharacterRecord, DocumentRecord, LinkRecord } from '../records';
import { getBookStoryContext, getBookStoryDocuments, resolveAIBookScope } from './bookStory';

const document = (id: string, type: string, parentId: string | null = null) =>
  ({ id, type, parentId, projectId: 'p' }) as DocumentRecord;
const link = (source: string, target: string) => {
  const [sourceType, sourceId] = source.split(' ');
  const [targetType, targetId] = target.split(' ');
  return { projectId: 'p', sourceType, sourceId, targetType, targetId } as LinkRecord;
};

/**
 * 'lost' names a parent that isn't in the list, and 'deep' lies below a note, where
 * `getManuscriptDocumentIds` doesn't go.
 */
const documents = [
  document('book', 'manuscript'),
  document('part', 'part', 'book'),
  document('chapter', 'chapter', 'part'),
  document('chapter note', 'note', 'chapter'),
  document('other', 'manuscript'),
  document('other note', 'note', 'other'),
  document('free', 'note'),
  document('unlinked', 'note'),
  document('lost', 'research', 'gone'),
  document('deep', 'research', 'chapter note'),
];
/**
 * The book's document is the source in some links and the target in others, because both
 * directions count.
 */
const links = [
  link('document chapter', 'document free'),
  link('document other note', 'document chapter'),
  link('document lost', 'document chapter'),
  link('character shared', 'document chapter'),
  link('document chapter', 'character theirs'),
];
const story = { projectId: 'p', manuscriptId: 'book', documents, links };

test("a book's notes are its own and the free ones linked to it", () => {
  const { notes, research } = getBookStoryDocuments(story);
  expect(notes.map(({ id }) => id)).toEqual(['chapter note', 'free']);
  expect(research.map(({ id }) => id)).toEqual(['deep']);
});

test("a book's characters are its own and the shared ones linked to it", () => {
  const character = (id: string, manuscriptId: string | null) =>
    ({ id, projectId: 'p', manuscriptId }) as CharacterRecord;
  const characters = [
    character('own', 'book'),
    character('shared', null),
    character('unlinked', null),
    character('theirs', 'other'),
  ];
  // `items` is missing here and must come back as an empty list.
  const none = { locations: [], events: [], organizations: [], secrets: [] };
  const found = getBookStoryContext({ ...story, ...none, characters });
  expect(found.characters.map(({ id }) => id)).toEqual(['own', 'shared']);
  expect(found).toMatchObject({ items: [], notes: 2, research: 1 });
  // 'chapter' is no manuscript, so not even the shared character linked to it is found.
  expect(getBookStoryContext({ ...story, ...none, characters, manuscriptId: 'chapter' }).characters).toEqual(
    [],
  );
});

// 'free' belongs to no book, and naming one beside it doesn't help.
test.each([
  [{ document: 'chapter' }, 'book'],
  [{ document: 'chapter', manuscriptId: 'other' }, null],
  [{ document: 'free', manuscriptId: 'book' }, null],
  [{ manuscriptId: 'book', projectId: 'elsewhere' }, null],
  [{}, null],
])('a request about %j sees the book %s', ({ document: id, ...rest }: Record<string, string>, expected) => {
  const scope = resolveAIBookScope({ documents, document: documents.find((one) => one.id === id), ...rest });
  expect(scope?.manuscriptId ?? null).toBe(expected);
  // No links are passed, so 'free' is absent, while 'deep' counts through its parents.
  if (scope) expect([...scope.documentIds]).toEqual(['book', 'part', 'chapter', 'chapter note', 'deep']);
});
