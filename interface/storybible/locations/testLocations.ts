import type { LocationRecord } from '../../../shared/records';
import { createEmptyLocationForm } from './locationForm';

/** Creates locations from texts such as "id<parent@book". Parent and book are optional; the id is also the name. */
export const testLocations = (...written: string[]): LocationRecord[] =>
  written.map((text) => {
    const [, id = '', parent, book] = /^(\w+)(?:<(\w+))?(?:@(\w+))?$/.exec(text) ?? [];
    return testLocation({ id, name: id, parentLocationId: parent ?? null, manuscriptId: book ?? null });
  });

const { customTypeLabel, aliases, ...blank } = createEmptyLocationForm('#22d3ee');

export const testLocation = (change: Partial<LocationRecord>): LocationRecord => ({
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
