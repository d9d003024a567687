// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../../shared/records';
import { newDocument } from '../../standIn/sample';
import type { TextEditor } from './saveSession';
import { workspaceAutosave } from './workspaceAutosave';

class Page implements TextEditor {
  text = { html: '' };
  html = () => this.text.html;
  countWords = () => 1;
  load = (_: string, html: string) => {
    this.text = { html };
  };
  setEditable = () => {};
}

let note: DocumentRecord;
let requests: string[];
let onlyIn: string | undefined;
let isFailing: boolean;
const settle = () => vi.advanceTimersByTimeAsync(0);

function open(pane: 'page' | 'rail') {
  const autosave = workspaceAutosave('/workspace/lorewick.db', pane);
  const page = new Page();
  autosave.open(page, { onSaved: (saved) => (note = saved), onFailed() {} });
  autosave.saving.show(note);
  return {
    autosave,
    page,
    write(html: string) {
      page.text = { html };
      autosave.saving.edited();
    },
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  note = newDocument({ id: 'note', projectId: 'p', type: 'note', title: 'Tides', content: 'old' });
  requests = [];
  isFailing = true;
  const saveDocument = async (input: Partial<DocumentRecord>, databasePath?: string) => {
    requests.push(input.content ?? '');
    onlyIn = databasePath;
    if (isFailing) throw new Error('disk full');
    return { document: { ...note, ...input } };
  };
  Object.assign(window, { lorewick: { documents: { saveDocument } } });
  return () => vi.useRealTimers();
});

test.each([
  ['rail', 'page'],
  ['page', 'rail'],
] as const)(
  'what could not be saved in the %s is written on in the %s, and saved only there',
  async (from, to) => {
    const first = open(from);
    first.write('old new');
    await vi.advanceTimersByTimeAsync(1000);
    expect(requests).toEqual(['old new', 'old new']);
    void first.autosave.close();
    const second = open(to);
    expect(second.page.html()).toBe('old new');
    second.write('old newer');
    await settle();
    isFailing = false;
    requests = [];
    await vi.advanceTimersByTimeAsync(60_000);
    expect([note.content, requests]).toEqual(['old newer', ['old newer']]);
    void second.autosave.close();
    await settle();
    expect(window).not.toHaveProperty('__lorewickHasPendingSave');
  },
);

test('a note that goes to the rail before the page has left it is not saved from both', async () => {
  isFailing = false;
  const page = open('page');
  page.write('old new');
  const rail = open('rail');
  rail.write('old newer');
  page.autosave.saving.show(null);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([note.content, requests.at(-1)]).toEqual(['old newer', 'old newer']);
  for (const { autosave } of [page, rail]) void autosave.close();
});

test('a text that is saved after its editor has closed is meant for its own workspace only', async () => {
  isFailing = false;
  const { autosave, write } = open('page');
  write('old new');
  void autosave.close();
  await settle();
  expect([note.content, onlyIn]).toEqual(['old new', '/workspace/lorewick.db']);
});
