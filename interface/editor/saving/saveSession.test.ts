/*
 * Runs `SaveSession` through short scripts, with records kept in memory and a time that moves only
 * when a step moves it. Each command is looked up among the steps, carried out and given time to
 * settle before the next one. The steps call the session as the interface would, while the ports
 * note what it sends and which failures it reports. At the end, the requests, messages, records
 * and visible document are compared with the expected row: first for saves that succeed, then for
 * failures, then for deletions.
 */
import { expect, test } from 'vitest';
import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import type { DeletionGuard } from '../../session/pageHooks';
import { newDocument } from '../../standIn/sample';
import { SaveSession, type TextEditor } from './saveSession';

/** A fake host, editor and clock. A script such as "open A, type x, wait 550" drives them. */
function createWorld() {
  const records = new Map<string, DocumentRecord>(
    ['A', 'B'].map((id) => [
      id,
      newDocument({
        id,
        projectId: 'p',
        type: id === 'A' ? 'chapter' : 'article',
        title: id,
        content: id.toLowerCase(),
        updatedAt: '',
      }),
    ]),
  );
  const requests: string[] = [];
  const told: string[] = [];
  const held: (() => void)[] = [];
  let timers: { at: number; work: () => void }[] = [];
  let now = 0;
  // Added to `now` for `updatedAt` alone, so a script can set the host's clock back without
  // disturbing the timers.
  let clock = 0;
  let isFailing = false;
  let isHolding = false;
  // Kept as a promise, because it resolves only after the saves under way, which a later `answer`
  // may have to release.
  let guard: Promise<DeletionGuard> | undefined;

  // The record as it was when opened. Later saves put new objects into `records`, so this one
  // grows stale, which `late` relies on.
  let opened: DocumentRecord | null = null;
  // Replaced by a new object at each change and never mutated, because the session compares the
  // editor's text by identity.
  let text = { html: '' };
  let isEditable = true;
  const editor: TextEditor = {
    // A getter, since `text` is reassigned: a plain property would go on returning the first
    // object.
    get text() {
      return text;
    },
    html: () => text.html,
    countWords: () => text.html.split(' ').length,
    load(_, html) {
      text = { html };
    },
    setEditable(editable) {
      isEditable = editable;
    },
  };

  // Fields that the input leaves out keep their stored values. The title is trimmed as it is
  // stored, so `A ` becomes `A`, and a blank one gets the default name.
  const store = (input: DocumentSaveInput): DocumentRecord => {
    const record = records.get(input.id);
    if (!record) throw new Error('Document not found');
    const title = input.title?.trim() || 'Untitled Chapter';
    const saved = {
      ...record,
      ...input,
      title,
      updatedAt: new Date(clock + now).toISOString(),
    } as DocumentRecord;
    records.set(input.id, saved);
    return saved;
  };
  const ports = {
    async save(input: DocumentSaveInput) {
      // Noted before the save can be held or fail, so unsuccessful attempts count too. The title
      // is written untrimmed: `A A : a x` has a blank behind the title `A`.
      requests.push(`${input.id} ${input.title}: ${input.content}`);
      if (isHolding) await new Promise<void>((answer) => held.push(answer));
      if (isFailing) throw new Error('disk full');
      return { document: store(input) };
    },
    startTimer(work: () => void, delayMs: number) {
      const timer = { at: now + delayMs, work };
      timers.push(timer);
      // Stopping a timer that has already fired does no harm, as the filter then finds nothing to
      // remove.
      return () => {
        timers = timers.filter((other) => other !== timer);
      };
    },
    // Hands the saved record back to the session, which merges it into the open document. This
    // tests that the answer to a save doesn't undo what was typed meanwhile. If another document
    // is open by then, nothing is shown.
    onSaved: (record: DocumentRecord) => session.document?.id === record.id && session.show(record),
    onFailed: (failure: string) => told.push(failure),
  };
  const session = new SaveSession(ports);
  session.attach(editor);

  // A real timer runs after the promise callbacks that are already queued, so the session's chain
  // of awaits gets as far as it can. A held save stays open.
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  const steps: Record<string, (argument: string) => unknown> = {
    open(id) {
      opened = records.get(id) ?? null;
      session.show(opened);
    },
    // Does nothing while the session has locked the editor, as it does during a deletion.
    type(more) {
      if (!isEditable) return;
      text = { html: `${text.html} ${more}`.trim() };
      session.edited();
    },
    // Takes off the last word, so `a x` becomes `a`. The text is a new object even if its HTML
    // equals the stored one, so the session has to compare the HTML to see that nothing has
    // changed.
    undo() {
      text = { html: text.html.replace(/ ?\S+$/, '') };
      session.edited();
    },
    // The underscore stands for a blank, because `run` trims each command and would drop one at
    // its end.
    title: (title) => session.setField('title', title.replace('_', ' ')),
    source: (source) => session.setField('sourceUrl', source.replace('_', ' ')),
    publish: (target) => session.setField('publicationTarget', target as 'medium'),
    // Not awaited: while saves are held, the script would otherwise never reach the `answer` that
    // releases them.
    status: (status) => void session.saveField('status', status as 'draft'),
    style: (style) => void session.saveField('paragraphStyle', style as 'spaced'),
    async wait(ms) {
      const end = now + Number(ms);
      for (;;) {
        // Fires one due timer at a time, the earliest first, and looks again afterwards, because
        // its work may start or stop others. The limit is inclusive: a timer due at 550 fires when
        // `wait 1` follows `wait 549`.
        const next = timers.filter(({ at }) => at <= end).sort((left, right) => left.at - right.at)[0];
        if (!next) break;
        timers = timers.filter((timer) => timer !== next);
        // Set before the work runs, so that a timer started by it counts from this moment and not
        // from the end of the wait.
        now = next.at;
        next.work();
        await settle();
      }
      now = end;
    },
    flush: () => void session.flush(),
    fail: () => {
      isFailing = true;
    },
    recover: () => {
      isFailing = false;
    },
    hold: () => {
      isHolding = true;
    },
    answer: () => {
      isHolding = false;
      for (const release of held.splice(0)) release();
    },
    /** Another view saves the document. */
    elsewhere(change) {
      const [id = '', field = '', value] = change.split(' ');
      // Gives the change a later `updatedAt` than a save made at the same moment, as long as the
      // clock stays put.
      now += 1;
      const record = store({ ...(records.get(id) as DocumentRecord), [field]: value });
      if (session.document?.id === id) session.show(record);
    },
    clock: (time) => {
      clock = Number(time);
    },
    /** A record arrives that was read before the last save. */
    late: () => session.show(opened),
    /** Removes a word from all drafts. */
    strip: (word) => session.changeDrafts((html) => html.replace(` ${word}`, '')),
    /** The editor is unmounted; `return` mounts it again. */
    leave: () => void session.close(),
    return: () => session.attach(editor),
    gone: () => session.saveAtOnce(),
    delete(id) {
      guard = session.prepareDelete(id);
    },
    // Waits for the guard, so a save under way must have been answered before this step.
    deleted: async () => (await guard)?.commit(),
    kept: async () => (await guard)?.rollback(),
  };
  return {
    async run(script: string) {
      for (const line of script.split(',')) {
        const [verb = '', ...argument] = line.trim().split(' ');
        await steps[verb]?.(argument.join(' '));
        await settle();
      }
    },
    // Asking for `pending` makes the session capture unsaved changes first, so text that no timer
    // has picked up yet counts as well. `shown` is null when no document is open.
    seen: () => ({
      requests,
      told,
      shown: session.document && `${session.document.fields.title}: ${text.html}`,
      pending: session.hasPendingSave(),
      records: [...records.values()],
      source: session.document?.fields.sourceUrl,
    }),
  };
}

// In the row with twenty rounds, the title starts the ten-second limit at 0, and each `x` restarts
// the 550 ms debounce before it can end. The twentieth `wait 500` reaches 10000 and fires the
// limit when 19 letters are typed. The last one follows, so the editor has 20 and the request 19.
test.each([
  // test title | script | save requests | title and text in the editor at the end
  [
    'a pause sends everything typed',
    'open A, type x, wait 549, type y, wait 549, wait 1',
    ['A A: a x y'],
    'A: a x y',
  ],
  [
    'typing without a pause is saved after ten seconds',
    `open A, title Ab${', wait 500, type x'.repeat(20)}`,
    [`A Ab: a${' x'.repeat(19)}`],
    `Ab: a${' x'.repeat(20)}`,
  ],
  ['opening saves nothing', 'open A, open B, open A, wait 9999', [], 'A: a'],
  ['a letter typed at once after opening is sent', 'open A, title Ab, wait 550', ['A Ab: a'], 'Ab: a'],
  ['a blank behind the title is no change', 'open A, title A_, wait 550', [], 'A : a'],
  ['what was undone is no change', 'open A, type x, undo, wait 550', [], 'A: a'],
  ['a status is saved at once', 'open A, type x, status final', ['A A: a x'], 'A: a x'],
  ['a blank title gets its default', 'open A, title , wait 550', ['A : a'], 'Untitled Chapter: a'],
  [
    'a title typed on during a save stays',
    'open A, hold, title A storm, wait 550, title A storm is coming, answer, wait 550',
    ['A A storm: a', 'A A storm is coming: a'],
    'A storm is coming: a',
  ],
  [
    'a title typed on after a blank stays',
    'open A, title A_, type x, wait 550, title A storm, wait 550',
    ['A A : a x', 'A A storm: a x'],
    'A storm: a x',
  ],
  [
    'another document opens at once, and the text left is saved',
    'open A, type x, open B, type y, wait 550',
    ['A A: a x', 'B B: b y'],
    'B: b y',
  ],
  [
    'a document left during its save and opened again shows its newest text',
    'open A, hold, type x, wait 550, type y, open B, open A, answer, wait 9999',
    ['A A: a x', 'A A: a x y'],
    'A: a x y',
  ],
  [
    'text undone while it was being saved is saved as undone',
    'open A, hold, type x, wait 550, undo, open B, answer, wait 9999, open A',
    ['A A: a x', 'A A: a'],
    'A: a',
  ],
  [
    'the last letter leaves with the page',
    'open A, hold, type x, wait 550, type y, gone',
    ['A A: a x', 'A A: a x y'],
    'A: a x y',
  ],
  [
    'newer stored text wins over an old copy',
    'open A, type x, open B, elsewhere A content new, open A',
    ['A A: a x'],
    'A: new',
  ],
  [
    'text changed elsewhere is shown',
    'open A, type x, wait 550, elsewhere A content new',
    ['A A: a x'],
    'A: new',
  ],
  [
    'text changed elsewhere never replaces unsaved text',
    'open A, type x, elsewhere A content new, wait 550',
    ['A A: a x'],
    'A: a x',
  ],
  ['a list from before a save is not shown', 'open A, type x, wait 550, late', ['A A: a x'], 'A: a x'],
  [
    'text changed elsewhere is shown also after the clock was set back',
    'clock 9e12, elsewhere A content old, clock 0, open A, elsewhere A content new',
    [],
    'A: new',
  ],
  [
    'a name given elsewhere is not taken back',
    'open A, type x, elsewhere A title Tide, wait 550',
    ['A Tide: a x'],
    'Tide: a x',
  ],
])('%s', async (_, script, requests, shown) => {
  const world = createWorld();
  await world.run(script);
  // Arrays have to match in length, so one save too many fails the test as well.
  expect(world.seen()).toMatchObject({ requests, shown, told: [] });
});

// In the first row the save fails at 550, and the retries at 10550 and 20550 fail too, yet the
// author is told once, because a draft already marked as failed is retried silently.
test.each([
  // test title | script | failures | title and text in the editor | stored text of A | whether a save is pending
  [
    'a failed save is told once and keeps the text',
    'open A, fail, type x, wait 30000',
    ['saveFailed'],
    'A: a x',
    'a',
    true,
  ],
  [
    'a failed save is retried by itself',
    'open A, fail, type x, wait 550, recover, wait 10000',
    ['saveFailed'],
    'A: a x',
    'a x',
    false,
  ],
  [
    'unsaved text is shown when its document is opened again',
    'open A, fail, title Tide, type x, open B, wait 9999, open A',
    ['saveFailed'],
    'Tide: a x',
    'a',
    true,
  ],
  [
    'unsaved text outlives the editor',
    'open A, fail, type x, leave, return, recover, open B, wait 10000',
    ['saveFailed'],
    'B: b',
    'a x',
    false,
  ],
  [
    'a word removed from all drafts does not come back with a retry',
    'open A, fail, type x, type y, open B, strip x, recover, wait 10000, open A',
    ['saveFailed'],
    'A: a y',
    'a y',
    false,
  ],
  [
    'a failed paragraph style is told as such, and saved with the next change',
    'open A, fail, style indented, recover, type x, wait 550',
    ['paragraphStyleFailed'],
    'A: a x',
    'a x',
    false,
  ],
])('%s', async (_, script, told, shown, storedA, pending) => {
  const world = createWorld();
  await world.run(script);
  // The empty object stands for document B: it matches whatever B contains, but the array needs
  // its second entry.
  expect(world.seen()).toMatchObject({ told, shown, pending, records: [{ content: storedA }, {}] });
});

// Long waits at the end give the debounce, the ten-second limit and a retry the chance to send
// something that should stay unsent.
test.each([
  [
    'a deleted document is never saved again',
    'open A, type x, delete A, type y, deleted, wait 30000',
    [],
    null,
    false,
  ],
  [
    'a save under way is waited for',
    'open A, hold, type x, wait 550, delete A, answer, deleted, wait 999',
    ['A A: a x'],
    null,
    false,
  ],
  [
    'a document that could not be deleted is saved',
    'open A, type x, delete A, kept, type y, wait 550',
    ['A A: a x y'],
    'A: a x y',
    false,
  ],
  [
    'a document that could not be deleted is saved, also when another was opened meanwhile',
    'open A, type x, delete A, open B, kept, wait 550',
    ['A A: a x'],
    'B: b',
    false,
  ],
  [
    'a document restored after its deletion can be saved again',
    'open A, delete A, deleted, open A, type x, wait 550',
    ['A A: a x'],
    'A: a x',
    false,
  ],
])('%s', async (_, script, requests, shown, pending) => {
  const world = createWorld();
  await world.run(script);
  expect(world.seen()).toMatchObject({ requests, shown, pending, told: [] });
});

test('a blank typed in a source stays while the author pauses', async () => {
  const world = createWorld();
  // A source is sent only for research, so the type is changed first. `Letters` is stored trimmed,
  // and the comparison ignores the blank that stays in the field.
  await world.run('elsewhere A type research, open A, source Letters_, wait 550');
  expect(world.seen()).toMatchObject({ source: 'Letters ', pending: false });
});

test('a choice made while another is being saved is saved too, and then nothing is pending', async () => {
  const world = createWorld();
  // The style's save is held when the target is chosen, so that request lacks the target. The
  // session must keep the choice when the answer arrives and send it 550 ms later.
  await world.run('open B, hold, style indented, publish medium, answer, wait 550');
  const { requests, pending, records } = world.seen();
  expect(records[1]).toMatchObject({ paragraphStyle: 'indented', publicationTarget: 'medium' });
  // Both requests would read `B B: b`, as they are noted without style or target, so their number
  // is checked here and the fields in the record.
  expect([requests.length, pending]).toEqual([2, false]);
});
