import { beforeEach, expect, test, vi } from 'vitest';
import type { LocationMoveInput, LocationRecord } from '../../../shared/records';
import { createTranslator } from '../../i18n/translate';
import { forgetStoryLists } from '../../session/storyLists';
import { canDrag, canDropOn, confirmDrop, moveDraggedLocation } from './locationDragging';
import { beginEdit, reviewHierarchyLocation } from './locationEditing';
import { LocationEditSession } from './locationEditSession';
import { LocationsScreen, type Surroundings } from './locationsScreen';
import { testLocations } from './testLocations';

const LIST = testLocations('town@A', 'inn<town@A', 'port@B', 'world');

let stored: LocationRecord[];
/** The host's answers wait here until a test lets them go. */
let waiting: (() => void)[];
const toasts: string[] = [];

const later = <Answer>(work: () => Answer): Promise<Answer> =>
  new Promise((resolve, reject) => {
    waiting.push(() => {
      try {
        resolve(work());
      } catch (failure) {
        reject(failure);
      }
    });
  });

async function answerAll(): Promise<void> {
  while (waiting.length > 0) {
    for (const answer of waiting.splice(0)) answer();
    await new Promise((resolve) => setTimeout(resolve)); // lets the code that awaits the answers run
  }
}

const move = vi.fn(({ locationId, manuscriptId, parentLocationId }: LocationMoveInput) =>
  later(() => {
    stored = stored.map((location) =>
      location.id === locationId ? { ...location, manuscriptId, parentLocationId } : location,
    );
    return { location: stored[0], locations: stored };
  }),
);

beforeEach(() => {
  forgetStoryLists();
  stored = LIST;
  waiting = [];
  toasts.length = 0;
  move.mockClear();
  const refuse = () => {
    throw new Error('x LOCATION_REFERENCED (Ysa)');
  };
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('window', {
    lorewick: {
      locations: {
        list: (projectId: string) => later(() => (projectId === 'p' ? stored : [])),
        move,
        delete: () => later(refuse),
      },
      characters: { list: async () => [] },
      timeline: { list: async () => [] },
      media: { list: async () => [] },
    },
  });
});

async function open(change: Partial<Surroundings> = {}) {
  const around = {
    projectId: 'p',
    workspacePath: '/w',
    activeBookId: null,
    entryContext: 'global',
  } as Surroundings;
  const screen = new LocationsScreen(() => around);
  const session = new LocationEditSession(
    () => {},
    () => around,
    () => Promise.reject(),
    () => {},
    screen.isBusy,
  );
  const showToast = (text: string) => toasts.push(text);
  Object.assign(around, { session, showToast, t: createTranslator('en') }, change);
  screen.enter();
  const loading = screen.list.load();
  await answerAll();
  await loading;
  const parents = () =>
    screen.list.records
      .map(({ id, parentLocationId: parent }) => (parent ? `${id}<${parent}` : id))
      .join(' ');
  const drag = (id: string, target: string | null) => {
    if (!canDrag(screen)) return;
    screen.set({ draggingLocationId: id });
    moveDraggedLocation(screen, target);
  };
  return { screen, session, around, parents, drag };
}

test('A second move waits until the first is done, and nothing else begins meanwhile', async () => {
  const { screen, session, parents, drag } = await open();
  drag('inn', null);
  drag('town', 'inn');
  screen.set({ draggingLocationId: 'town' });
  expect(canDropOn(screen, 'inn')).toBe(false);
  await beginEdit(screen, 'town');
  const resume = vi.fn();
  session.requestLeave(resume);
  expect([move.mock.calls.length, session.draft, resume.mock.calls.length]).toEqual([1, null, 0]);
  await answerAll();
  expect(parents()).toBe('town inn port world');
  drag('town', 'inn');
  await answerAll();
  expect(parents()).toBe('town<inn inn port world');
  expect(screen.state.expandedIds.has('inn')).toBe(true);
});

test('Into another book a place goes only after a question, and the list follows it', async () => {
  const { screen, drag } = await open();
  screen.filterByBook('A');
  drag('inn', 'port');
  expect([move.mock.calls.length, screen.state.pendingDrop]).toEqual([
    0,
    { sourceId: 'inn', targetId: 'port', manuscriptId: 'B', descendantCount: 0 },
  ]);
  confirmDrop(screen);
  await answerAll();
  expect(move).toHaveBeenCalledWith({
    projectId: 'p',
    locationId: 'inn',
    parentLocationId: 'port',
    manuscriptId: 'B',
  });
  expect(screen.state.bookFilter).toBe('B');
});

test('A search or an open draft keeps the tree as it is', async () => {
  const { screen, session } = await open();
  screen.set({ search: ' ' });
  expect(canDrag(screen)).toBe(false);
  screen.set({ search: '' });
  expect(canDrag(screen)).toBe(true);
  session.begin(LIST[0] as LocationRecord);
  expect(canDrag(screen)).toBe(false);
});

test('An answer for the project before is dropped', async () => {
  const { screen, around, drag } = await open();
  drag('inn', null);
  around.projectId = 'other';
  await answerAll();
  expect([screen.list.records, screen.isBusy()]).toEqual([[], false]);
});

test('A place that somebody lives in stays, and the author learns why', async () => {
  const { screen } = await open();
  screen.openDelete('inn');
  const deleting = screen.handleDelete(undefined);
  await answerAll();
  await deleting;
  expect(toasts).toEqual([expect.stringMatching(/Character home.* \(Ysa\)$/)]);
  expect([screen.state.deleteLocationId, screen.list.records.length]).toEqual(['inn', 4]);
});

test('A place that is looked for or new is shown, whatever the list was narrowed down to', async () => {
  const { screen } = await open();
  screen.filterByBook('B');
  screen.revealLocation('inn');
  expect(screen.state).toMatchObject({ bookFilter: 'all', selectedId: 'inn' });
  screen.filterByBook('A');
  screen.revealLocation('town');
  expect(screen.state).toMatchObject({ bookFilter: 'A', selectedId: 'town' });

  const locations = testLocations('town@A', 'square@B');
  screen.handleCreated({ location: locations[1] as LocationRecord, locations });
  expect(screen.state).toMatchObject({ bookFilter: 'all', selectedId: 'square' });
});

test('A place named by a notice opens as it is stored now, whatever the list shows', async () => {
  const { screen, session } = await open({ entryContext: 'book', activeBookId: 'B' });
  stored = stored.map((location) => (location.id === 'inn' ? { ...location, name: 'The Gull' } : location));
  reviewHierarchyLocation(screen, 'inn', true);
  await answerAll();
  expect(session.draft?.form.name).toBe('The Gull');
  expect(screen.state).toMatchObject({ bookFilter: 'all', selectedId: 'inn', parentPickerIntent: 'inn' });
  expect(screen.state.expandedIds.has('town')).toBe(true);

  session.cancel();
  stored = [];
  void beginEdit(screen, 'inn');
  await answerAll();
  expect(toasts).toEqual([expect.stringContaining('no longer available')]);
  expect(session.draft).toBeNull();
});
