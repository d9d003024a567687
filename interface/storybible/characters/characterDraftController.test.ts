// @vitest-environment jsdom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { CharacterRecord, CharacterSaveInput } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { registerForm } from '../../session/unsavedWork';
import { CharacterDraftController, type DraftSurroundings } from './characterDraftController';
import { person } from './testCharacter';

/**
 * Shares the book "tide" with Corvin, which the test of a taken name needs. The custom field is
 * there to be sent, emptied and removed.
 */
const YSA = person('Ysa', { manuscriptId: 'tide', customFields: { element: 'sea' } });
/**
 * Corvin's name ends with a space: the clash with "CORVIN" shows that case and outer white space
 * don't count, and the message quotes the name as it is stored.
 */
const CAST = [YSA, person('Corvin ', { manuscriptId: 'tide' }), person('Tam')];

const save = vi.fn();
const onSaved = vi.fn();
beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('window', { lorewick: { characters: { save } } });
  // Set anew before each test, so that a rejection from one test can't reach the next. The answer
  // is Ysa's record overlaid with whatever was sent.
  save.mockImplementation(async (input: CharacterSaveInput) => ({ character: { ...YSA, ...input } }));
});

/** Begins to edit the character Ysa. Tests change `around` to simulate changes of the page. */
function edit() {
  // The controller asks for this object at each action, so replacing one of its properties acts
  // like a new render of the page.
  const around: DraftSurroundings = {
    character: YSA,
    projectId: 'p',
    characters: CAST,
    biography: {
      disabled: false,
      edited: false,
      update: vi.fn(),
      project: (html) => html,
      // Runs the operation at once and without a rich field, so what reaches the mock is the form
      // alone.
      save: async (operation) => operation(undefined),
    },
    onSaved,
    t: createTranslator('en'),
  };
  const session = new CharacterDraftController(() => around);
  session.begin();
  const leave = vi.fn();
  return { session, around, leave, state: () => session.store.getState() };
}

test('A save sends the whole form once, and ends the draft', async () => {
  const { session, state } = edit();
  session.update('name', ' Sal ');
  session.update('manuscriptId', '');
  // Not awaited yet. The controller marks itself as saving before it first waits, so the update,
  // the cancel and the second save below all meet a running save and are refused.
  const saving = session.save();
  session.update('name', 'typed too late');
  session.cancel();
  expect(await session.save()).toBe(false);
  expect(await saving).toBe(true);
  expect(save).toHaveBeenCalledOnce();
  // The spaces around the name are sent as typed, while the emptied book goes out as null.
  expect(save.mock.lastCall?.[0]).toMatchObject({
    ...{ id: 'Ysa', projectId: 'p', name: ' Sal ', manuscriptId: null, homeLocationId: null },
    customFields: { element: 'sea' },
  });
  expect(onSaved).toHaveBeenCalledOnce();
  expect(state().draft).toBeNull();
});

test.each([
  ['a blank name', '  ', 'Enter a character name.'],
  ['a name that the book has', 'CORVIN', 'Another character is already named "Corvin ".'],
])('%s is not sent', async (_, name, error) => {
  const { session, state } = edit();
  session.update('name', name);
  expect(await session.save()).toBe(false);
  expect(state()).toMatchObject({ error, errorField: 'name' });
  expect(save).not.toHaveBeenCalled();
});

// The third value is the form field to be marked; rows without one expect null. An empty message
// falls back to the general text.
test.each([
  ['TAGS_CONFLICT', /tags/i],
  ['LOCATION_SCOPE_INVALID', /^Home .* not available in this scope/, 'homeLocationId'],
  ['Book not found in this project.', /not available in this scope/],
  ['The disk is full.', /^The disk is full\.$/],
  ['', /^Could not save character\.$/],
])('A save that fails with "%s" keeps what was typed', async (message, error, errorField?: string) => {
  // Electron puts this prefix before errors that come from its main process. The patterns that
  // begin with ^ prove that it is cut off before the user sees the message.
  save.mockRejectedValue(new Error(`Error invoking remote method 'x': Error: ${message}`));
  const { session, state } = edit();
  session.update('goals', 'To cross');
  expect(await session.save()).toBe(false);
  expect(state()).toMatchObject({ error: expect.stringMatching(error), errorField: errorField ?? null });
  expect(state().draft?.form.goals).toBe('To cross');
});

// The last value says whether leaving must be held back. Typing "x" and taking it back leaves the
// form equal to its baseline, so nothing is asked, whereas a custom field counts as changed both
// when it is set to "" and when its key is missing.
test.each<[string, (edited: ReturnType<typeof edit>) => void, boolean]>([
  ['nothing was changed', () => {}, false],
  ['a text is typed', ({ session }) => session.update('goals', 'x'), true],
  [
    'a text is typed and taken back',
    ({ session }) => {
      session.update('goals', 'x');
      session.update('goals', '');
    },
    false,
  ],
  ['a field is emptied', ({ session }) => session.update('customFields', { element: '' }), true],
  ['a field is gone', ({ session }) => session.update('customFields', {}), true],
  [
    'the biography is formatted',
    ({ around }) => {
      // The form still equals its baseline here; only the flag of the rich field tells that there
      // is something to lose.
      around.biography = { ...around.biography, edited: true };
    },
    true,
  ],
])('Leaving asks or not: %s', (_, change, asks) => {
  const edited = edit();
  change(edited);
  const { session, leave, state } = edited;
  session.requestLeave(leave);
  expect(leave).toHaveBeenCalledTimes(asks ? 0 : 1);
  // Without changes the draft is dropped as the navigation goes ahead; otherwise it must still be
  // there.
  expect(state().draft === null).toBe(!asks);
  onTestFinished(registerForm(session));
  // dispatchEvent returns false once a listener has called preventDefault, which is how a page
  // asks the browser to hold back closing.
  expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(!asks);
  expect(state().error).toBe(asks ? 'Save or cancel Character changes before closing.' : '');
});

test('The first navigation that was held back goes on after a successful save, and finds no draft', async () => {
  const { session, leave, state } = edit();
  session.update('goals', 'x');
  // Like a real navigation, `go` asks for permission to leave each time it runs.
  const go = vi.fn(() => session.requestLeave(leave));
  const second = vi.fn();
  session.requestLeave(go);
  // Comes while the first request is still waiting, and must not take its place.
  session.requestLeave(second);
  save.mockRejectedValueOnce(new Error('The disk is full.'));
  await session.saveAndLeave();
  expect(go).not.toHaveBeenCalled();
  expect(state()).toMatchObject({ error: 'The disk is full.', pending: go });

  // This save succeeds, so `go` runs and asks for permission again. By then the draft is gone, and
  // `leave` runs straight away, exactly once.
  await session.saveAndLeave();
  expect(leave).toHaveBeenCalledOnce();
  expect(second).not.toHaveBeenCalled();
});

test('Discarding waits for the tags', () => {
  const { session, leave, state } = edit();
  session.update('goals', 'x');
  session.requestLeave(leave);
  // Stands for tags that are still being written. The function it returns removes the form again,
  // after which the same call to discard goes through.
  const endWriting = registerForm({ isWriting: true, isUnsaved: () => true });
  session.discardAndLeave();
  expect(leave).not.toHaveBeenCalled();
  endWriting();
  session.discardAndLeave();
  expect(leave).toHaveBeenCalledOnce();
  expect(state()).toMatchObject({ draft: null, pending: null });
});

test('A record that changed its book meanwhile keeps the draft, and takes no save', async () => {
  const { session, around, state } = edit();
  session.update('goals', 'x');
  // The id stays the same but the book changes from "tide" to "salt", so the draft's owner no
  // longer matches the record. The update is then dropped silently, while the save gives a reason.
  around.character = { ...YSA, manuscriptId: 'salt' } as CharacterRecord;
  session.update('goals', 'typed into another record');
  expect(await session.save()).toBe(false);
  expect(state().error).toMatch(/context changed/);
  expect(state().draft?.form.goals).toBe('x');
});
