import type { LocationRecord } from '../../../shared/records';
import { createEmptyLocationForm } from './locationForm';

/** Places as "id<parent@book", the parent and the book left out where there is none; each is named like its id. */
export const places = (...written: string[]): LocationRecord[] =>
  written.map((text) => {
    const [, id = '', parent, book] = /^(\w+)(?:<(\w+))?(?:@(\w+))?$/.exec(text) ?? [];
    return place({ id, name: id, parentLocationId: parent ?? null, manuscriptId: book ?? null });
  });

const { customTypeLabel, aliases, ...blank } = createEmptyLocationForm('#22d3ee');

export const place = (change: Partial<LocationRecord>): LocationRecord => ({
  ...blank,
  id: 'place',
  projectId: 'p',
  manuscriptId: null,
  name: 'Place',
  locationType: 'town',
  parentLocationId: null,
  imageMediaId: null,
  createdAt: '',
  updatedAt: '',
  ...change,
});
