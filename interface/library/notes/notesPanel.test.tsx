// @vitest-environment jsdom
import { act, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord, LinkRecord, Terminology } from '../../../shared/records';
import { TagsEnabledContext } from '../../session/tagContexts';
import { newDocument } from '../../standIn/sample';
import { createStandIn, createStandInState } from '../../standIn/standIn';
import { answerQuestion, button, click, drawPage, press, redraw } from '../../standIn/testPage';
import { NotesPage } from './NotesPage';
import { NotesPanel } from './NotesPanel';

/**
 * The id doubles as the title, so the tests can find a note on the page by its id. `more` is
 * spread last and can override any field.
 */
const make = (id: string, type: DocumentRecord['type'], more: Partial<DocumentRecord> = {}) =>
  newDocument({ id, type, title: id, projectId: 'p', ...more });
/**
 * Tag ids are the names themselves, so "Sea" and "sea" are two different tags here.
 */
const tagged = (name: string) => ({ canonicalTags: [{ id: name, name, colorKey: 'blue' }] as never });
const terms = {
  manuscript: 'Book',
  manuscripts: 'Books',
  chapter: 'Chapter',
  chapters: 'Chapters',
} as Terminology;

const book = make('Neap', 'manuscript');
/**
 * Each note is tied differently: Tides has the book as its parent, Boats reaches it only through
 * `link`, and Boots stands alone but already has a colour. The two tags differ only in case.
 */
const documents = [
  book,
  make('Tides', 'note', { parentId: 'Neap', ...tagged('Sea') }),
  make('Boats', 'note', tagged('sea')),
  make('Boots', 'note', { noteColorId: 'rose' }),
];
const link = {
  projectId: 'p',
  sourceType: 'document',
  sourceId: 'Boats',
  targetType: 'document',
  targetId: 'Neap',
} as LinkRecord;

const onOpenDocument = vi.fn();
const setNoteColor = vi.fn();
/**
 * Kept outside `beforeEach` so that a test can spy on the very object that the panel finds on
 * `window`.
 */
let lorewick: typeof window.lorewick;

beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  const state = createStandInState();
  state.documents = documents;
  // Builds a new array instead of changing the records, because `documents` is shared by all tests
  // and must keep its colours.
  setNoteColor.mockImplementation(async ({ documentId, colorId }) => {
    state.documents = state.documents.map((document) =>
      document.id === documentId ? { ...document, noteColorId: colorId } : document,
    );
    return { document: null, documents: state.documents };
  });
  lorewick = createStandIn(state, {
    links: { listProject: async () => [link] },
    documents: { setNoteColor },
  });
  Object.assign(window, { lorewick });
});

/**
 * Plays the owner of the documents: what the panel reports through `onDocumentsChanged` is passed
 * back in as `documents`. `begin` is only the initial state, so another list needs a new `key` to
 * take effect.
 */
function Panel({ begin = documents, parentId }: { begin?: DocumentRecord[]; parentId?: string }) {
  const [shown, setShown] = useState(begin);
  return (
    <NotesPanel
      {...{ terms, parentId, onOpenDocument }}
      projectId="p"
      documents={shown}
      onDocumentsChanged={setShown}
      onDocumentDeleted={() => {}}
    />
  );
}
/**
 * Sorted, so these assertions don't depend on the order of the list.
 */
const titles = () => [...document.querySelectorAll('h3')].map(({ textContent }) => textContent).sort();
/**
 * The menu button is found by its current label, which is the option chosen last. After choosing
 * "Books" in "All", the next call must therefore ask for "Books".
 */
const choose = async (menu: string, option: string) => {
  await click(button(menu));
  const options = [...document.querySelectorAll<HTMLElement>('[role=option]')];
  await click(options.find(({ textContent }) => textContent === option) as HTMLElement);
};
/**
 * Gives the class names of the list item. Tests compare them with those of another note or an
 * earlier moment, so no class name is written down here.
 */
const colorOf = (title: string) =>
  [...document.querySelectorAll('li')].find(({ textContent }) => textContent?.includes(title))?.className;

test('notes are found by what they are tied to and by their tags', async () => {
  await drawPage(<Panel />);
  expect(titles()).toEqual(['Boats', 'Boots', 'Tides']);
  await choose('All', 'Books');
  expect(titles()).toEqual(['Boats', 'Tides']);
  await choose('Books', 'Linked');
  expect(titles()).toEqual(['Boats']);
  expect(document.body.textContent).toContain('Showing linked notes');
  await choose('Linked', 'All');
  await choose('Tags', 'Sea');
  expect(titles()).toEqual(['Boats', 'Tides']);
  // `textContent` joins neighbouring elements without a space, hence "“Sea”.Showing". Both notes
  // count although Boats is tagged "sea", so case must not matter.
  expect(document.body.textContent).toContain('Showing notes tagged “Sea”.Showing 2 of 2 notes.');
  await choose('All', 'Post');
  expect(document.body.textContent).toContain('No notes match this filter.');
});

test.each([
  ['Compact', ['Boats Neap', 'BootsStandalone', 'TidesContext: Neap']],
  [
    'Colorful',
    [
      'BoatsTotal Words:0Linked to:NeapTagssea',
      'BootsTotal Words:0Linked to:Standalone',
      'TidesTotal Words:0Context:NeapTagsSea',
    ],
  ],
])('the view "%s" says what a note belongs to, and is there again', async (view, rows) => {
  await drawPage(<Panel />);
  await click(button(view));
  // Drawn again without a click, so the rows only fit if the view was remembered.
  await drawPage(<Panel />);
  // Cuts each row at its first dash. The rows aren't sorted here, so the order of the notes is
  // checked too.
  const shown = [...document.querySelectorAll('li')].map(({ textContent }) => textContent?.split('—')[0]);
  expect(shown).toEqual(rows);
});

// Boats has no parent and is listed only because `link` points to Neap. A note made in the book's
// panel must get the book as its parent.
test('a book lists its own notes and the linked ones, and gets what is made there', async () => {
  await drawPage(<Panel parentId="Neap" />);
  expect(titles()).toEqual(['Boats', 'Tides']);
  await click(button('New note'));
  const [id, created] = onOpenDocument.mock.calls[0] ?? [];
  expect(created).toMatchObject({ id, type: 'note', parentId: 'Neap' });
});

// `redraw` keeps the panel's state, so this tells a cleared filter from a hidden one: with tags
// back on, a filter that was merely ignored would again reduce the list to two notes.
test('switching tags off ends their filter for good', async () => {
  const draw = (isOn: boolean) => (
    <TagsEnabledContext value={isOn}>
      <Panel />
    </TagsEnabledContext>
  );
  await drawPage(draw(true));
  await choose('Tags', 'Sea');
  await redraw(draw(false));
  expect(titles()).toHaveLength(3);
  expect(() => button('Tags')).toThrow();
  await redraw(draw(true));
  expect(titles()).toHaveLength(3);
});

// Once both notes are gone, no tag is left to choose. `useNoteList` then resets its tag, and
// without that the filter would go on hiding Boots.
test('the filter of a tag ends with its last note', async () => {
  await drawPage(<Panel />);
  await choose('Tags', 'Sea');
  for (const name of ['Tides', 'Boats']) {
    await click(button(`Delete ${name}`));
    await answerQuestion(true);
  }
  expect(titles()).toEqual(['Boots']);
});

test('eighty notes are shown at a time, and each question starts with the first', async () => {
  const many = (count: number) => Array.from({ length: count }, (_, at) => make(`Note ${at}`, 'note'));
  // Exactly one full page, so there is nothing more to load and no footer. With 81 notes, the
  // second page adds the last one.
  await drawPage(<Panel key="80" begin={many(80)} />);
  expect([titles().length, document.querySelector('footer')]).toEqual([80, null]);
  await redraw(<Panel key="81" begin={many(81)} />);
  expect(document.querySelector('footer')?.textContent).toContain('Showing 80 of 81 notes.');
  await click(button('Load more'));
  expect(titles()).toHaveLength(81);
  // The view is part of the list key in `useNoteList`, so switching to the grid goes back from two
  // pages to one, and from 81 notes to 80.
  await click(button('Grid'));
  expect(titles()).toHaveLength(80);
});

test('a colour is chosen where the note was pressed, and kept', async () => {
  await drawPage(<Panel />);
  const before = colorOf('Boats');
  await act(async () => {
    const note = [...document.querySelectorAll('li')].find(({ textContent }) =>
      textContent?.includes('Boats'),
    );
    // The event must bubble, because React listens at the root of the page and not on the item.
    note?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: 40 }));
  });
  // Only the next call fails. Sage is refused and the colour stays, but the menu remains open, so
  // Rose can be clicked without opening it again. Boots is already rose and serves as the
  // comparison.
  setNoteColor.mockRejectedValueOnce(new Error('disk full'));
  await click(button('Sage'));
  expect(colorOf('Boats')).toBe(before);
  await click(button('Rose'));
  expect(colorOf('Boats')).toBe(colorOf('Boots'));
  expect(document.querySelector('[role=menu]')).toBeNull();
});

test('colours of an older version move into the notes that have none', async () => {
  const colors = { Boats: 'amber', Boots: 'sage', Tides: 'default', gone: 'sky' };
  localStorage.setItem('lorewick.note-colors', JSON.stringify(colors));
  await drawPage(<Panel />);
  // Of the four entries only Boats moves: Boots has its own colour, Tides holds just the default,
  // and "gone" has no document. The stored entries are left as they were.
  expect(setNoteColor.mock.calls).toEqual([[{ documentId: 'Boats', colorId: 'amber' }]]);
  expect(localStorage.getItem('lorewick.note-colors')).toBe(JSON.stringify(colors));
});

test('a note is deleted only when the author says so', async () => {
  const remove = vi.spyOn(lorewick.documents, 'deleteDocument');
  await drawPage(<Panel />);
  await click(button('Delete Boots'));
  await answerQuestion(false);
  expect(remove).not.toHaveBeenCalled();
  remove.mockRejectedValueOnce(new Error('The disk is full.'));
  await click(button('Delete Boots'));
  await answerQuestion(true);
  expect(document.body.textContent).toContain('Could not delete this page.');
  await click(button('Delete Boots'));
  expect(await answerQuestion(true)).toBe('Delete “Boots”? You can restore it in Activity.');
  expect(titles()).toEqual(['Boats', 'Tides']);
});

// The menu opens on the selected option and the focus wraps around: up from "All" leads to the
// last option, "Linked", and two steps down lead over "All" to "Standalone". Escape must also
// return the focus to the button.
test('a filter is chosen with the keys alone', async () => {
  await drawPage(<Panel />);
  button('All').focus();
  await press('ArrowDown');
  expect(document.activeElement?.textContent).toBe('All');
  await press('ArrowUp');
  expect(document.activeElement?.textContent).toBe('Linked');
  await press('ArrowDown');
  await press('ArrowDown');
  expect(document.activeElement?.textContent).toBe('Standalone');
  await press('Escape');
  expect([document.querySelector('[role=listbox]'), document.activeElement]).toEqual([null, button('All')]);
});

// The last case passes two documents, the book and Tides, but the count says one because only
// notes are counted.
test.each([
  ['', [], 'Open a workspace to view notes.'],
  ['p', [], '0 notes — ideas'],
  ['p', documents.slice(0, 2), '1 note — ideas'],
])('the page of the project "%s" with %j', async (projectId, shown, text) => {
  await drawPage(
    <NotesPage
      {...{ projectId, terms, onOpenDocument }}
      project={null}
      documents={shown}
      activeSection="notes"
      onDocumentsChanged={() => {}}
      onDocumentDeleted={() => {}}
      onLinkNavigate={async () => {}}
    />,
  );
  expect(document.body.textContent).toContain(text);
});
