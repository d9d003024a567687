import type { LocationRecord } from '../../../shared/records';

/** Places as "id<parent@book", the parent and the book left out where there is none; each is named like its id. */
export const places = (...written: string[]): LocationRecord[] =>
  written.map((text) => {
    const [, id = '', parent, book] = /^(\w+)(?:<(\w+))?(?:@(\w+))?$/.exec(text) ?? [];
    return place({ id, name: id, parentLocationId: parent ?? null, manuscriptId: book ?? null });
  });

export const place = (change: Partial<LocationRecord>): LocationRecord => ({
  id: 'place',
  projectId: 'p',
  manuscriptId: null,
  name: 'Place',
  locationType: 'town',
  description: '',
  parentLocationId: null,
  atmosphere: '',
  rules: '',
  tags: '',
  color: '#22d3ee',
  imageMediaId: null,
  scale: '',
  population: '',
  climateTerrain: '',
  timeOfDayMood: '',
  storyFunction: '',
  threats: '',
  accessRequirements: '',
  placeStatus: 'intact',
  rulerFaction: '',
  economy: '',
  pointsOfInterest: '',
  interiorLayout: '',
  realWorldInspiration: '',
  timelineEventIds: [],
  mapCoordinates: '',
  continuityNotes: '',
  customFields: {},
  createdAt: '',
  updatedAt: '',
  ...change,
});
