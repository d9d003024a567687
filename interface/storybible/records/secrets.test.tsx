// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { DocumentRecord, SecretRecord, SecretSaveInput } from '../../../shared/records';
import { followWriting } from '../../session/navigation/lastChoice';
import { storyList } from '../../session/storyLists';
import { answerQuestion, button, click, drawPage, enter, field, redraw } from '../../standIn/testPage';
import { SecretsTab } from './SecretsTab';
import type { StoryListTabProperties } from './StoryListTab';

/**
 * The title equals the id, so the expected rows can be read as ids. `customFields` has content so
 * that a save which forgets it can be noticed.
 */
const secret = (id: string, manuscriptId: string | null = null) =>
  ({
    ...{ id, title: id, manuscriptId, projectId: 'p', customFields: { kept: true } },
    ...{ description: '', revealPoint: '', knownBy: '', hiddenFrom: '' },
  }) as unknown as SecretRecord;

let stored: SecretRecord[];
/**
 * Stands in for the host: an input without an id is added as "new", any other replaces the record
 * with its id, and the answer carries the whole list.
 */
const save = vi.fn(async (input: SecretSaveInput) => {
  const saved = { ...input, id: input.id ?? 'new' } as SecretRecord;
  stored = input.id ? stored.map((record) => (record.id === saved.id ? saved : record)) : [...stored, saved];
  return { secret: saved, secrets: stored };
});
const list = vi.fn(async () => stored);

beforeEach(() => {
  vi.clearAllMocks();
  stored = [secret('Bell'), secret('Rope', 'book'), secret('Tide', 'other')];
  Object.assign(window, { lorewick: { secrets: { list, save } } });
});

const tab = (change: Partial<StoryListTabProperties> = {}) => (
  <SecretsTab
    {...{ projectId: 'p', documents: [], focusEntityId: null, entityLinksEnabled: false }}
    onEntityFocusHandled={() => {}}
    onLinkNavigate={async () => {}}
    {...change}
  />
);
const rows = () => [...document.querySelectorAll('li')].map((row) => row.textContent).join();
/**
 * Undefined when no secret is open, which the tests use to see that a form has closed.
 */
const title = () => document.querySelector<HTMLInputElement>('h2 input')?.value;
const leave = (element: HTMLElement) => act(async () => element.blur());

test('lists what belongs to the book and to all books', async () => {
  await drawPage(tab());
  expect(rows()).toBe('Bell,Rope,Tide');
  await redraw(tab({ manuscriptId: 'book' }));
  expect(rows()).toBe('Bell,Rope');
  await redraw(tab({ manuscriptId: null }));
  expect(rows()).toBe('Bell');
});

test('stays with a secret that could not be saved, and saves it with everything it holds', async () => {
  await drawPage(tab());
  // Two refusals, so that the secret is still unsaved when the first click on "Rope" tries to
  // leave it.
  save.mockRejectedValueOnce(new Error('The disk is full.')).mockRejectedValueOnce(new Error('Still full.'));
  await click(field('Known by'));
  await enter(field('Known by'), 'Ysa');
  await leave(field('Known by'));
  await click(button('Rope'));
  expect(title()).toBe('Bell');
  expect(field('Known by').value).toBe('Ysa');
  expect(document.body.textContent).toContain('The disk is full.');

  // Both refusals are used up, so the text is stored and "Rope" opens. `customFields` is not part
  // of the form; it survives because `kind.save` takes it from the record.
  await click(button('Rope'));
  expect(title()).toBe('Rope');
  expect(stored.find(({ id }) => id === 'Bell')).toMatchObject({
    knownBy: 'Ysa',
    customFields: { kept: true },
  });
});

test('asks about a secret by the name that stands there, though it is still being saved', async () => {
  await drawPage(tab());
  await enter(field('Title'), 'Bells');
  await click(button('Delete'));
  // The list may still say "Bell", but the question has to use the typed title. It is answered
  // with no, so nothing is deleted.
  expect(await answerQuestion(false)).toContain('Delete "Bells"?');
});

test('opens the secret that another page asks for, and keeps what was being typed', async () => {
  const onEntityFocusHandled = vi.fn();
  await drawPage(tab());
  await enter(field('Hidden from'), 'Tam');
  // The request arrives without the test leaving the field first, so "Tam" reaches `stored` only
  // if the switch itself saves the open form.
  await redraw(tab({ focusEntityId: 'Tide', onEntityFocusHandled }));
  expect(title()).toBe('Tide');
  expect(onEntityFocusHandled).toHaveBeenCalledOnce();
  expect(stored.find(({ id }) => id === 'Bell')?.hiddenFrom).toBe('Tam');
});

test('keeps the form of a secret that a save takes from the list, until it is left or deleted elsewhere', async () => {
  const other = { id: 'other', projectId: 'p', type: 'manuscript', title: 'Other' } as DocumentRecord;
  await drawPage(tab({ manuscriptId: 'book', documents: [other] }));
  await click(button('Rope'));
  const written = field('Known by');
  await click(field('Book scope'));
  await enter(field('Book scope'), 'other');
  await leave(field('Book scope'));
  // "Rope" now belongs to "other" while the tab lists "book", so the filter drops its row although
  // its form is still open.
  expect(rows()).toBe('Bell');
  // Compares the element itself, not its text: a form that was built anew would show the same
  // words but lose the focus.
  expect(field('Known by')).toBe(written);
  await click(button('Bell'));
  expect([title(), rows()]).toEqual(['Bell', 'Bell']);

  // Unlike a move to another book, a record that vanishes from the project's list takes its open
  // form with it.
  await act(async () => storyList('secret', 'p').drop('Bell'));
  expect(title()).toBeUndefined();
});

// Each case gives the button to press and the rows expected afterwards. The new secret is listed
// even though the form does not switch to it.
test.each([
  ['the next secret', 'Rope', 'Bell,Rope,Tide'],
  ['a new secret', 'Add', 'Bell,Rope,Tide,Untitled Secret'],
])(
  '%s takes the place of none that is written on while its last words are saved',
  async (_, name, listed) => {
    // `followWriting` returns its own cleanup, which has to run even if the test fails.
    onTestFinished(followWriting());
    await drawPage(tab());
    let answer = () => {};
    const isWritten = new Promise<void>((resolve) => {
      answer = resolve;
    });
    save.mockImplementationOnce((input) => isWritten.then(() => save(input)));
    await enter(field('Known by'), 'Ysa');
    await click(button(name));
    // Typed after the click but before the answer. The switch was asked for while "Ysa" was the
    // last word, so carrying it out now would take the form away in the middle of writing.
    await enter(field('Known by'), 'Ysa and Tam');
    await act(async () => answer());
    expect(field('Known by').value).toBe('Ysa and Tam');
    expect(rows()).toBe(listed);
    // With nothing pending any more, the same kind of click does switch.
    await click(button('Rope'));
    expect(title()).toBe('Rope');
  },
);

test('shows what was typed last to who comes back while it is still being saved', async () => {
  await drawPage(tab());
  const after = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  save.mockImplementationOnce((input) => after(10).then(() => save(input)));
  // Takes its snapshot at the start and hands it over 20 ms later, while the save needs 10 ms. A
  // read that begins before the save ends thus delivers the secret without "Ysa" after the newer
  // version is stored, and the form must not go back to it.
  list.mockImplementationOnce(async () => {
    const read = stored;
    await after(20);
    return read;
  });
  await enter(field('Known by'), 'Ysa');
  await drawPage(tab());
  await act(() => after(50));
  expect(field('Known by').value).toBe('Ysa');
});

test('says when the list could not be read, and reads it again', async () => {
  list.mockRejectedValueOnce(new Error('busy'));
  // Uses a project that the other tests leave alone, so no list read earlier can hide the refused
  // first read.
  await drawPage(tab({ projectId: 'another' }));
  await click(button('Try again'));
  expect(rows()).toBe('Bell,Rope,Tide');
});
