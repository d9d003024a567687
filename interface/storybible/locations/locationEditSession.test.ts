// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import type { LocationSaveInput } from '../../../shared/records';
import { registerForm } from '../../session/unsavedWork';
import { LocationEditSession, type LocationSaveResult } from './locationEditSession';
import { testLocation } from './testLocations';

const HARBOUR = testLocation({
  id: 'h',
  name: 'Harbour',
  manuscriptId: 'A',
  customFields: { tide: 'low', locationTypeLabel: 'Quay' },
});

/** A session that edits the harbour; the host's answers are given by hand. */
function edit() {
  const owner = { workspacePath: '/w', projectId: 'p' };
  const sent: LocationSaveInput[] = [];
  const state = { owner, isBlocked: false };
  let answer = (_result: LocationSaveResult) => {};
  let fail = (_failure: Error) => {};
  const persist = (input: LocationSaveInput) =>
    new Promise<LocationSaveResult>((resolve, reject) => {
      sent.push(input);
      [answer, fail] = [resolve, reject];
    });
  const saved = vi.fn();
  const session = new LocationEditSession(
    () => {},
    () => state.owner,
    persist,
    saved,
    () => state.isBlocked,
  );
  session.begin(HARBOUR);
  return {
    session,
    sent,
    saved,
    state,
    answer: (change = {}) => answer({ location: { ...HARBOUR, ...change }, locations: [] }),
    fail: (message: string) => fail(new Error(message)),
  };
}

test('A save sends the whole form, with the record as it was read', async () => {
  const { session, sent, saved, answer } = edit();
  session.update('name', ' Haven ');
  session.update('aliases', 'Old Quay');
  const saving = session.save();
  session.update('name', 'typed too late');
  answer();
  expect(await saving).toBe(true);
  expect(sent).toMatchObject([
    {
      id: 'h',
      name: ' Haven ',
      manuscriptId: 'A',
      parentLocationId: null,
      customFields: { tide: 'low', aliases: 'Old Quay', locationTypeLabel: '' },
      editGuard: { workspacePath: '/w' },
      moveSubtree: false,
    },
  ]);
  // The host compares this JSON with the stored location's: any difference, even in order, would prevent the save.
  expect(JSON.stringify(sent[0]?.editGuard?.original)).toBe(JSON.stringify(HARBOUR));
  expect([saved.mock.calls.length, session.draft]).toEqual([1, null]);
});

test('What is typed back to how it was is no change, and closes without a save', async () => {
  const { session, sent } = edit();
  session.update('name', 'Haven');
  expect(session.dirty).toBe(true);
  session.update('name', 'Harbour');
  expect(session.dirty).toBe(false);
  expect([await session.save(), session.draft, sent.length]).toEqual([true, null, 0]);
});

test.each([
  ['refuses a blank name', 'LOCATION_NAME_REQUIRED', async ({ session }) => session.update('name', ' '), 0],
  [
    'notices another project',
    'LOCATION_OWNER_CHANGED',
    async ({ state }) => {
      state.owner = { ...state.owner, projectId: 'q' };
    },
    0,
  ],
  ['passes on what the host says', 'x LOCATION_CONFLICT', async ({ fail }) => fail('x LOCATION_CONFLICT'), 1],
  [
    'distrusts an answer from another book',
    'LOCATION_OWNER_CHANGED',
    async ({ answer }) => answer({ manuscriptId: 'B' }),
    1,
  ],
] satisfies [string, string, (given: ReturnType<typeof edit>) => Promise<void>, number][])(
  'A failed save keeps the draft and %s',
  async (_, error, happens, requests) => {
    const given = edit();
    const { session, sent, saved } = given;
    session.update('rules', 'No whistling');
    if (requests === 0) await happens(given);
    const saving = session.save();
    if (requests > 0) await happens(given);
    expect(await saving).toBe(false);
    expect([session.error, sent.length, saved.mock.calls.length]).toEqual([error, requests, 0]);
    expect(session.draft?.form.rules).toBe('No whistling');
  },
);

test('An answer that comes after the screen is gone changes nothing', async () => {
  const { session, saved, answer } = edit();
  session.update('name', 'Haven');
  const saving = session.save();
  session.leave();
  answer();
  expect([await saving, session.error, saved.mock.calls.length]).toEqual([false, null, 0]);
});

test('Unsaved changes hold back every navigation; the first one goes on after saving or discarding', async () => {
  const { session, answer, fail } = edit();
  const ways: string[] = [];
  const go = (name: string) => () => {
    // Like a real navigation, this one asks for permission to leave each time it runs.
    if (session.mayLeave(go(name))) ways.push(name);
  };
  session.update('name', 'Haven');
  session.requestLeave(go('first'));
  session.requestLeave(go('second'));
  const failing = session.saveAndLeave();
  fail('LOCATION_CONFLICT');
  await failing;
  expect([ways, session.pending === null, session.draft?.form.name]).toEqual([[], false, 'Haven']);
  const saving = session.saveAndLeave();
  session.requestLeave(go('third'));
  answer();
  await saving;
  expect([ways, session.pending]).toEqual([['first'], null]);

  session.begin(HARBOUR);
  session.update('name', 'Haven');
  session.requestLeave(go('stays'));
  session.stay();
  session.requestLeave(go('discards'));
  session.discardAndLeave();
  expect([ways, session.draft]).toEqual([['first', 'discards'], null]);
});

test('An unsaved field beside the draft is asked about too', () => {
  const { session } = edit();
  let resume = () => {};
  const endLine = registerForm({
    isUnsaved: () => true,
    mayLeave(again) {
      resume = again;
      return false;
    },
  });
  const go = vi.fn();
  session.requestLeave(go);
  expect([go.mock.calls.length, session.draft !== null]).toEqual([0, true]);
  endLine();
  resume();
  expect([go.mock.calls.length, session.draft]).toEqual([1, null]);
});

test('While tags are being saved nothing is saved, dropped or left', async () => {
  const { session, sent } = edit();
  session.update('name', 'Haven');
  onTestFinished(registerForm({ isWriting: true, isUnsaved: () => true }));
  session.discardAndLeave();
  session.cancel();
  expect([await session.save(), session.mayLeave(() => {}), sent.length]).toEqual([false, false, 0]);
  expect(session.draft?.form.name).toBe('Haven');
});

test('The window stays open over unsaved changes', () => {
  const { session } = edit();
  onTestFinished(registerForm(session));
  const close = () => dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(close()).toBe(true);
  session.update('name', 'Haven');
  expect([close(), session.error]).toEqual([false, 'LOCATION_UNSAVED']);
});
