// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RichFieldEdit } from '../../../shared/records';
import { type StoryList, storyList } from '../../session/storyLists';
import { hasUnsavedText, saveTexts } from '../../session/unsavedWork';
import { editRecord, type RecordKind, type SavedRecord } from './recordEditing';

interface Guild {
  id: string;
  projectId: string;
  manuscriptId: string | null;
  name: string;
  leader: string;
}
type Form = Pick<Guild, 'name' | 'leader'>;

/**
 * Plays the disk: it changes when a save is answered, not when it is sent, so a refused save
 * leaves no trace in it.
 */
let stored: Guild;
/** Each save waits here until the test lets it through or fails it. */
let waiting: { answer(): Promise<void>; fail(): Promise<void> }[];
/**
 * Advancing by zero lets pending promises run without bringing the autosave any closer.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);

const kind: RecordKind<Guild, Form> = {
  entityType: 'organization',
  nameField: 'name',
  list: (projectId) => storyList('organization', projectId) as unknown as StoryList<Guild>,
  formOf: ({ name, leader }) => ({ name, leader }),
  save: (record, form) =>
    new Promise<SavedRecord<Guild>>((resolve, reject) => {
      waiting.push({
        async answer() {
          stored = { ...record, ...form };
          resolve({ record: stored, records: [stored] });
          await settled();
        },
        async fail() {
          reject(new Error('The disk is full.'));
          await settled();
        },
      });
    }),
};
const open = () => editRecord(kind, stored);

// The id is random because unsaved forms are kept in a map that outlives a single test. With a
// fixed id, `editRecord` could return a form left over from the test before.
beforeEach(() => {
  vi.useFakeTimers();
  stored = { id: `guild ${Math.random()}`, projectId: 'p', manuscriptId: null, name: 'Guild', leader: '' };
  waiting = [];
});
afterEach(() => vi.useRealTimers());

test('keeps what is typed while an earlier change is saved, and saves it next', async () => {
  const guild = open();
  guild.update({ name: 'Pilots' });
  const first = guild.save();
  guild.update({ leader: 'Ysa' });
  const second = guild.save();
  await settled();
  // Both calls share the one running save, so the host has a single request. It carries revision
  // 1, the name; the leader is revision 2.
  expect(waiting).toHaveLength(1);
  await waiting[0]?.answer();
  expect(await first).toBe(true);
  // The answer settles `first`, which wanted revision 1. `second` wants revision 2, so its loop
  // has already sent the form again and the status is "saving", not "saved".
  expect(guild.store.getState()).toMatchObject({ form: { leader: 'Ysa' }, status: 'saving' });
  await waiting[1]?.answer();
  expect(await second).toBe(true);
  expect(stored).toMatchObject({ name: 'Pilots', leader: 'Ysa' });
  expect(hasUnsavedText()).toBe(false);
});

test('does not take for saved what nobody has sent yet', async () => {
  const guild = open();
  guild.update({ name: 'Pilots' });
  void guild.save();
  await settled();
  guild.update({ leader: 'Ysa' });
  await waiting[0]?.answer();
  // Revision 1 is stored but `typed` is 2. Unlike in the test above, no second `save` is waiting,
  // so the status falls back to "unsaved" and the autosave has to send the rest.
  expect(guild.store.getState().status).toBe('unsaved');
  expect(hasUnsavedText()).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  await waiting[1]?.answer();
  expect(stored.leader).toBe('Ysa');
});

test('saves what is typed in one field for long, and what was refused, every ten seconds', async () => {
  const guild = open();
  // Changes come at seconds 0 to 18 and the loop ends at 19, without a pause of more than a
  // second. A timer that started over with each change would not have fired yet, so the one
  // waiting save proves that typing does not put it off.
  for (let second = 0; second < 19; second += 1) {
    guild.update({ leader: `Ysa ${second}` });
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(waiting).toHaveLength(1);
  // The refusal comes at second 19 and the next round at second 20. That round sends the form as
  // it is by then, which is why "Ysa 18" arrives although the first request was older.
  await waiting[0]?.fail();
  await vi.advanceTimersByTimeAsync(1000);
  await waiting[1]?.answer();
  expect([stored.leader, hasUnsavedText()]).toEqual(['Ysa 18', false]);
});

test('keeps text that could not be saved for the next visit, and tries again before the window closes', async () => {
  const guild = open();
  guild.update({ leader: 'Ysa' });
  const saved = guild.save();
  await settled();
  await waiting[0]?.fail();
  expect(await saved).toBe(false);
  // The record passed in still has an empty leader, so "Ysa" can only come from the form that a
  // failed save leaves in the map of unsaved ones.
  expect(open().store.getState()).toMatchObject({ form: { name: 'Guild', leader: 'Ysa' }, status: 'failed' });

  // Not awaited here, because it ends only after the answer that the test gives two lines further
  // down.
  const flushed = saveTexts();
  await settled();
  await waiting[1]?.answer();
  await flushed;
  expect(stored.leader).toBe('Ysa');
  expect(hasUnsavedText()).toBe(false);
  // A successful save releases the form, so the next visit starts a new one from the stored
  // record.
  expect(open()).not.toBe(guild);
});

test('lets go of a record that was deleted', async () => {
  const guild = open();
  guild.update({ leader: 'Ysa' });
  guild.forget();
  expect(hasUnsavedText()).toBe(false);
  // A minute covers several autosave rounds. `forget` sets `stored` to infinity and unregisters
  // the form, so none of them finds anything to send.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(waiting).toEqual([]);
});

test('sends formatted text with the record as soon as the stored text could be read', async () => {
  const resolve = vi
    .fn()
    .mockRejectedValueOnce(new Error('busy'))
    .mockResolvedValue({ workspacePath: '/w', resolution: { status: 'rich-valid', expected: 'as read' } });
  Object.assign(window, { lorewick: { entityRichText: { resolve } } });
  const edits: (RichFieldEdit | undefined)[] = [];
  const guild = editRecord<Guild, Form>(
    {
      ...kind,
      richField: { entityType: 'organization', fieldKey: 'purpose' },
      save: async (record, form, edit) => {
        edits.push(edit);
        stored = { ...record, ...form };
        return { record: stored, records: [stored] };
      },
    },
    stored,
  );
  const field = { entityType: 'organization', fieldKey: 'purpose', entityId: stored.id } as const;
  guild.richText.open({ ...field, projectId: 'p', manuscriptId: null });
  guild.richText.update('<p><em>To cross</em></p>');
  guild.update({ name: 'Pilots' });
  // Lets the first read fail before the save starts. `readRichText` then finds `hasFailed`, opens
  // the field again, and puts back the draft that reopening would have cost.
  await settled();
  expect(await guild.save()).toBe(true);
  // The first read threw, so "as read" and the path can only come from the second one: the save
  // waited for it instead of sending the text without the version it replaces.
  expect(edits).toEqual([
    expect.objectContaining({ html: '<p><em>To cross</em></p>', expected: 'as read', workspacePath: '/w' }),
  ]);
});

test('brings no record back that was deleted while the saved text was read again', async () => {
  let read = () => {};
  const resolution = { workspacePath: '/w', resolution: { status: 'rich-valid', expected: 'as read' } };
  // The first read comes before the save and succeeds at once. The second, made after the host has
  // answered, hangs until the test calls `read`, which holds the save open at that point.
  const resolve = vi
    .fn()
    .mockResolvedValueOnce(resolution)
    .mockReturnValue(
      new Promise((end) => {
        read = () => end(resolution);
      }),
    );
  Object.assign(window, { lorewick: { entityRichText: { resolve } } });
  const list = kind.list('p');
  const watch = { ...stored, id: 'watch' };
  list.replace([stored, watch]);
  const save = async () => ({ record: stored, records: [stored, watch] });
  const richField = { entityType: 'organization', fieldKey: 'purpose' } as const;
  const guild = editRecord<Guild, Form>({ ...kind, richField, save }, stored);
  guild.update({ name: 'Pilots' });
  const end = guild.save();
  await settled();
  // Falls between the host's answer, which still contains "watch", and the end of the save.
  // `list.records` is then no longer the array that `send` remembered, so it calls `outdate`;
  // `replace` would bring the dropped record back.
  list.drop('watch');
  read();
  await end;
  expect(list.records).toEqual([stored]);
});
