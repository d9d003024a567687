import { expect, test } from 'vitest';
import type { AIBookScope } from '../../../shared/books/bookStory';
import type { CharacterRecord, LinkRecord, LocationRecord } from '../../../shared/records';
import { detectStoryEntityLinkIntent, findStoryEntityLinkCandidates } from './entityLinkCandidates';

test.each([
  ['Link the characters in this chapter', true],
  ['tag the cast of this draft', true],
  ["Find every character's name in the text", true],
  ['find places', false],
  ['rewrite this scene', false],
  ['Linking characters in this chapter', false],
])('"%s" asks for links: %s', (prompt, expected) => {
  expect(detectStoryEntityLinkIntent(prompt)).toBe(expected);
});

const bookScope = {
  projectId: 'p',
  manuscriptId: 'book',
  documentIds: new Set(['book', 'one', 'two']),
} as AIBookScope;
const character = (name: string, change: Partial<CharacterRecord> = {}) =>
  ({
    id: name,
    projectId: 'p',
    manuscriptId: 'book',
    name,
    aliases: '',
    color: '#a78bfa',
    ...change,
  }) as never;
const link = (documentId: string, targetId: string) =>
  ({
    projectId: 'p',
    ...{ sourceType: 'character', sourceId: targetId, targetType: 'document', targetId: documentId },
  }) as LinkRecord;
const find = (text: string, characters: CharacterRecord[], existingLinks: LinkRecord[] = []) =>
  findStoryEntityLinkCandidates({
    ...{ text, characters, existingLinks, bookScope },
    ...{ documentId: 'one', locations: [character('Orrin Quay')] as LocationRecord[] },
  }).map(
    ({ label, matchedText, firstIndex, occurrenceCount }) =>
      `${label}: ${matchedText} ${firstIndex} ${occurrenceCount}`,
  );

test.each<[string, string, CharacterRecord[], LinkRecord[], string[]]>([
  [
    'the name before its alias',
    ' Tamsin  Vey arrived',
    [character('Tamsin Vey', { aliases: 'Tamsin' })],
    [],
    ['Tamsin Vey: Tamsin Vey 0 2'],
  ],
  [
    'an alias that comes earlier, and places',
    "J. saw Orrin\nQuay. Jon Ash didn't.",
    [character('Jon Ash', { aliases: 'J., Jo' })],
    [],
    ['Jon Ash: J. 0 2', 'Orrin Quay: Orrin Quay 7 1'],
  ],
  ['no short or partial names', 'Al met Tamsinna', [character('Al'), character('Tamsin')], [], []],
  [
    'two people of one name',
    'Rook',
    [character('Rook'), character('Rook', { id: 'b' })],
    [],
    ['Rook: Rook 0 1', 'Rook: Rook 0 1'],
  ],
  ['nobody who is linked already', 'Rook', [character('Rook')], [link('one', 'Rook')], []],
  ['nobody of another book', 'Rook', [character('Rook', { manuscriptId: 'other' })], [], []],
  ['nobody shared whom no text is linked to', 'Rook', [character('Rook', { manuscriptId: null })], [], []],
  [
    'the shared ones of the book',
    'Rook',
    [character('Rook', { manuscriptId: null })],
    [link('two', 'Rook')],
    ['Rook: Rook 0 1'],
  ],
])('offers %s', (_, text, characters, links, expected) => {
  expect(find(text, characters, links)).toEqual(expected);
});

test('offers the sixteen that come first', () => {
  const names = Array.from({ length: 17 }, (_, at) => `Name${at}`);
  const found = find(
    names.join(' '),
    names.toReversed().map((name) => character(name)),
  );
  expect(found.map((line) => line.split(':')[0])).toEqual(names.slice(0, 16));
});
