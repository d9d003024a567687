/*
 * Checks what buildStoryEntityMentionItems offers for a typed query: the label shown in the menu,
 * the name to be inserted, the offer to create a record and the order of the suggestions.
 */
import { expect, test } from 'vitest';
import type { CharacterRecord, TimelineEventRecord } from '../records';
import { buildStoryEntityMentionItems } from './mentionItems';

const characters = [{ id: 'anna', name: 'Άννα Παπά', aliases: 'Η Ξένη, Άννα' } as CharacterRecord];
const timelineEvents = [{ id: 'storm', title: 'Καταιγίδα', eventDate: '1911' } as TimelineEventRecord];

test.each([
  ['a name without its accents', 'παπα', ['Άννα Παπά', 'Άννα Παπά'], true],
  ['another name as it is called', 'ΞΕΝΗ', ['Άννα Παπά (Η Ξένη)', 'Άννα Παπά'], true],
  ['another name as it was typed', 'αννα', ['Άννα Παπά (Άννα)', 'Άννα'], true],
  ['no second record of a name', 'αννα παπα', ['Άννα Παπά', 'Άννα Παπά'], false],
  ['an event without its date', 'καταιγιδα', ['Καταιγίδα (1911)', 'Καταιγίδα'], true],
])('a mention offers and writes %s', (_, query, found, canCreate) => {
  const items = buildStoryEntityMentionItems(query, characters, [], { timelineEvents, allowCreate: true });
  expect([items[0]?.label, items[0]?.name]).toEqual(found);
  // Creation is withheld just when a record's main name was typed in full. "αννα" equals an alias,
  // so a new character of that name may still be offered.
  expect(items.some(({ isCreate, entityType }) => isCreate && entityType === 'character')).toBe(canCreate);
});

test('a mention offers first whose whole name was typed, however many names contain it', () => {
  const names = ['Adrian', 'Brian', 'Christian', 'Damian', 'Dorian', 'Fabian', 'Ian'];
  const people = names.map((name) => ({ id: name, name, aliases: '' }) as CharacterRecord);
  const offered = (query: string) =>
    buildStoryEntityMentionItems(query, people, []).map(({ label }) => label);
  // Sorted by name, Ian comes seventh and would be cut by the limit of six. He is moved forward
  // before the cut, so Fabian drops out instead.
  expect(offered('ian')).toEqual(['Ian', ...names.slice(0, 5)]);
  expect(offered('ia')).toEqual(names.slice(0, 6));
});
