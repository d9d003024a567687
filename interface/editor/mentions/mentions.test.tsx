// @vitest-environment jsdom
import type { Editor } from '@tiptap/core';
import { Selection } from '@tiptap/pm/state';
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CharacterRecord, DocumentRecord, LocationRecord } from '../../../shared/records';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import { createTranslator } from '../../i18n';
import { storyList } from '../../session/storyLists';
import { newDocument } from '../../standIn/sample';
import { createStandIn, createStandInState } from '../../standIn/standIn';
import { button, click, drawPage, enter, field, press, redraw } from '../../standIn/testPage';
import { loadHtml } from '../document/readHtml';
import { editorWith } from '../document/testEditor';
import { serializeRichTextHtml } from '../document/writeHtml';
import type { ToolProperties } from '../panel/tools';
import { createRichTextExtensions } from '../schema/createRichTextExtensions';
import { ReferenceEntityMentionMark } from '../schema/entityMention';
import { readClickedEditorEntity } from './activation';
import { EditorMentions } from './EditorMentions';
import { parseEntityMention, readEntityMentionRange } from './trigger';
import { getMentionTypeLabel } from './typeLabel';
import { useEntityMentionMenu } from './useEntityMentionMenu';

test.each<[string, string | null]>([
  ['@', ''],
  ['said @Ann', 'Ann'],
  ['(@Ann', 'Ann'],
  ['a\n@Ann', 'Ann'],
  ['@Άννα Κ', 'Άννα Κ'],
  ['@O’Brien-Smith Jr. ', 'O’Brien-Smith Jr.'],
  ['anna@example', null],
  ['@ ', null],
  ['@Ann  K', null],
  ['@Ann, ', null],
  ['@Ann and b@b', null],
  [`@${'a'.repeat(80)}`, 'a'.repeat(80)],
  [`@${'a'.repeat(81)}`, null],
  ['@a b c d e f', 'a b c d e f'],
  ['@a b c d e f g', null],
])('"%s" asks for %j', (text, query) => {
  // `??` keeps the empty query of a lone "@" apart from null, which means that there is no
  // mention.
  expect(parseEntityMention(text)?.query ?? null).toBe(query);
});

test('a line break ends a query and lets one begin; a selection and a block of code have none', () => {
  // Positions are ProseMirror's: the text of the first paragraph begins at 1, and a line break
  // takes up one position.
  const range = (html: string, from: number, to = from) => {
    const editor = editorWith(html);
    editor.commands.setTextSelection({ from, to });
    return readEntityMentionRange(editor.state);
  };
  // "a" stands at 1, the break at 2 and "@" at 3. The caret at 6 minus the two typed letters and
  // the "@" gives 3.
  expect(range('<p>a<br>@An</p>', 6)).toEqual({ query: 'An', from: 3, to: 6 });
  expect(range('<p>@A<br>n</p>', 5)).toBeNull();
  expect(range('<p>@An</p>', 1, 4)).toBeNull();
  // The schema forbids the mention mark in a code block, so the text isn't even parsed.
  expect(range('<pre><code>@An</code></pre>', 4)).toBeNull();
});

test('the words beside an entry say what it is', () => {
  const t = createTranslator('en');
  const label = (item: Partial<StoryEntityMentionItem>) =>
    getMentionTypeLabel({ id: 'x', label: 'x', entityType: 'document', ...item }, t);
  // An entry that creates a record is named by its entity type like any other; `isCreate` has no
  // influence on the label.
  expect(label({ entityType: 'location', isCreate: true })).toBe('Location');
  expect(label({ entityType: 'timeline_event' })).toBe('Event');
  expect(label({ documentType: 'manuscript', manuscriptKind: 'newsletter' })).toBe('Newsletter');
  expect(label({ documentType: 'manuscript', manuscriptKind: 'novel' })).toBe('Book');
  expect(label({ documentType: 'article' })).toBe('Blog post');
  // `research` has no label of its own and falls back to the general one.
  expect(label({ documentType: 'research' })).toBe('Document');
});

test('a click on the words of a mention finds its record', () => {
  document.body.innerHTML =
    '<span data-entity-mention="true" data-entity-type="item" data-entity-id="ring">the <em>ring</em></span>' +
    '<span data-entity-mention="true" data-entity-type="spell" data-entity-id="x">x</span>';
  const [ring, spell] = document.querySelectorAll('span');
  // The target is the text node inside `<em>`, so the search has to climb from a node that isn't
  // an element to the span that carries the attributes.
  expect(readClickedEditorEntity(ring?.querySelector('em')?.firstChild ?? null)).toEqual({
    type: 'item',
    id: 'ring',
  });
  // The attributes are complete here, but "spell" isn't accepted as an entity type.
  expect(readClickedEditorEntity(spell ?? null)).toBeNull();
});

test('a reference keeps its own mentions only, with the book that each belongs to', () => {
  const place = 'data-project-id="p" data-manuscript-id="b"';
  const entity = 'data-entity-type="item" data-entity-id="ring" data-label="Ring"';
  const mention = `data-entity-mention="true" ${entity}`;
  // Reads the HTML into an editor whose schema has the reference mark, and writes it out again.
  // What the mark refuses is lost on the way, while its text stays.
  const written = (html: string) =>
    serializeRichTextHtml(
      editorWith(html, createRichTextExtensions({ additionalExtensions: [ReferenceEntityMentionMark] })),
    );
  const own = written(`<p><span ${mention} ${place} data-reference-mention="true">Ring</span></p>`);
  for (const attribute of [entity, place, 'data-reference-mention="true"', 'role="button"'])
    expect(own).toContain(attribute);
  // Reading the written form again must change nothing, or a reference would alter each time it is
  // loaded and stored.
  expect(written(own)).toBe(own);
  // Without a project and a book the mention can't say where its record belongs, so plain text is
  // left.
  expect(written(`<p><span ${mention} data-reference-mention="true">Ring</span></p>`)).toBe('<p>Ring</p>');
  // An ordinary mention, without the reference attribute, isn't taken over even if it names its
  // book.
  expect(written(`<p><span ${mention} ${place}>Ring</span></p>`)).toBe('<p>Ring</p>');
});

const book = newDocument({ id: 'book', projectId: 'p', type: 'manuscript', title: 'Low Water' });
const chapter = newDocument({ id: 'ebb', projectId: 'p', type: 'chapter', title: 'Ebb', parentId: 'book' });
const neap = newDocument({ id: 'neap', projectId: 'p', type: 'chapter', title: 'Neap', parentId: 'book' });
/**
 * Only the fields given here exist at run time; the cast hides the rest. A null `manuscriptId`
 * makes the character available to the whole project.
 */
const character = (id: string, name: string, more: Partial<CharacterRecord> = {}) =>
  ({ id, name, aliases: '', color: '#a78bfa', manuscriptId: null, ...more }) as CharacterRecord;

const links = vi.fn();
const characterSave = vi.fn();
const locationSave = vi.fn();
const events: string[] = [];
/**
 * Shared by the helpers below. `openChapter` has to assign it before `tool` reads it.
 */
let editor: Editor;

beforeEach(() => {
  events.length = 0;
  // `mockReset` also drops one-time failures and pending promises that a previous test has set,
  // before the default answer is installed again.
  links.mockReset().mockImplementation(async (link) => link);
  characterSave.mockReset().mockImplementation(async (input) => ({ character: { id: 'new', ...input } }));
  locationSave.mockReset().mockImplementation(async (input) => ({ location: { id: 'place', ...input } }));
  const operations = {
    characters: {
      // "Tamar" would match "tam" by name, so its absence from the menu shows that characters of
      // other books are left out. "Tamsin" lets Ysa be found by an alias.
      list: async () => [
        character('tam', 'Tam'),
        character('ysa', 'Ysa Marrec', { aliases: 'The Pilot, Tamsin' }),
        character('far', 'Tamar', { manuscriptId: 'another book' }),
      ],
      save: characterSave,
    },
    locations: {
      list: async () => [{ id: 'bay', name: 'Tam Bay', manuscriptId: null } as LocationRecord],
      save: locationSave,
    },
    links: { create: links },
  };
  Object.assign(window, { lorewick: createStandIn(createStandInState(), operations) });
});

/**
 * The key remounts the component when another document opens, although the editor object remains
 * the same.
 */
const tool = (open: DocumentRecord) => {
  const panel = { documents: [book, chapter, neap] };
  return (
    <EditorMentions
      {...({ editor, text: editor, document: open, panel } as unknown as ToolProperties)}
      key={open.id}
    />
  );
};
/**
 * The editor's element must be in the page and have a tab index before `focus()` can take effect.
 * `events` records the keys that reach this element's listener; a key that the menu uses up is
 * missing there.
 */
const openChapter = async (html = '<p></p>') => {
  editor = editorWith(html);
  await drawPage(tool(chapter));
  document.body.append(editor.view.dom);
  editor.view.dom.addEventListener('keydown', ({ key }) => events.push(key));
  editor.view.dom.tabIndex = 0;
  editor.view.dom.focus();
};
const write = (text: string) => act(async () => void editor.view.dispatch(editor.state.tr.insertText(text)));
const menu = () => document.querySelector('[data-entity-mention-menu]');
/**
 * `textContent` joins name and type without a gap, hence "TamCharacter". A closed menu gives an
 * empty list.
 */
const entries = () =>
  [...(menu()?.querySelectorAll('[role="option"]') ?? [])].map((entry) => entry.textContent);
const active = () => menu()?.querySelector('[aria-selected="true"]')?.textContent;
const plain = () => editor.getText();

test('the menu offers what fits, and the keys choose from it without leaving the text', async () => {
  await openChapter();
  await write('@');
  // The open chapter "Ebb" isn't offered as a mention of itself, and an empty query offers nothing
  // to create.
  expect(entries()).toEqual([
    'TamCharacter',
    'Ysa MarrecCharacter',
    'Tam BayLocation',
    'Low WaterBook',
    'NeapChapter',
  ]);
  await write('tam');
  const found = ['TamCharacter', 'Ysa Marrec (Tamsin)Character', 'Tam BayLocation'];
  // A character "Tam" exists, so only a location is offered.
  expect(entries()).toEqual([...found, 'Create "tam"Location']);
  // The first entry is active at the start, so one step up wraps round to the last. The two steps
  // down then lead over "Tam" to Ysa.
  await press('ArrowUp');
  expect(active()).toBe('Create "tam"Location');
  await press('ArrowDown');
  await press('ArrowDown');
  await press('Enter');
  expect(menu()).toBeNull();
  // The alias "Tamsin" was matched by its beginning only, so the record's name is written. The
  // space after it lies outside the mark.
  expect(serializeRichTextHtml(editor)).toMatch(
    /^<p><span entitytype="character" entityid="ysa" [^>]*class="entity-mention entity-mention--character">Ysa Marrec<\/span> <\/p>$/,
  );
  expect(links.mock.calls).toEqual([
    [
      {
        projectId: 'p',
        sourceType: 'document',
        sourceId: 'ebb',
        targetType: 'character',
        targetId: 'ysa',
        relation: 'appears_in',
      },
    ],
  ]);
  await write('laughed');
  // The caret must have left the mark, or "laughed" would become part of the mention.
  expect(editor.getAttributes('entityMention')).toEqual({});
});

test('a closed menu stays closed for its "@", and opens for another one', async () => {
  await openChapter('<p>one two</p>');
  // Position 5 lies just before "two", so the letters behind the caret must not count towards the
  // query.
  await act(async () => void editor.commands.setTextSelection(5));
  await write('@T');
  const outside = vi.fn();
  document.body.addEventListener('keydown', outside);
  await press('Escape');
  // Escape is used up by the menu and doesn't bubble to the body, where it could close something
  // else as well.
  expect([menu(), outside.mock.calls.length]).toEqual([null, 0]);
  await write('a');
  // Five characters in front move the "@" from 5 to 10. The closed state has to move with it, or
  // the menu would open again.
  await act(async () => void editor.view.dispatch(editor.state.tr.insertText('more ', 1)));
  expect([plain(), menu()]).toEqual(['more one @Tatwo', null]);

  // The caret leaves the "@" and returns.
  await act(async () => void editor.commands.setTextSelection(2));
  await act(async () => void editor.commands.setTextSelection(13));
  expect(menu()).not.toBeNull();
  await act(async () => void document.body.dispatchEvent(new Event('pointerdown', { bubbles: true })));
  expect(menu()).toBeNull();
  await act(async () => void editor.commands.deleteRange({ from: 10, to: 13 }));
  await write('@');
  expect(menu()).not.toBeNull();
  // A press inside the menu must not close it before the click can choose an entry.
  await act(async () => void menu()?.dispatchEvent(new Event('pointerdown', { bubbles: true })));
  expect(menu()).not.toBeNull();
});

test('the menu waits for a key or a move, not for the focus', async () => {
  await openChapter('<p>with @Ta</p>');
  const { state, view } = editor;
  // Moves the caret after "@Ta" without a transaction event, which would open the menu.
  view.updateState(state.apply(state.tr.setSelection(Selection.atEnd(state.doc))));
  await act(async () => editor.view.dom.blur());
  expect(menu()).toBeNull();
  // This goes through a normal transaction, which makes the menu read the text before the caret.
  await write('m');
  expect(menu()).not.toBeNull();
});

test('an editor can show entries of its own and write them itself', async () => {
  // The first pick fails and later ones succeed, so the same entry can be tried twice.
  const pick = vi.fn().mockRejectedValueOnce(new Error('Reference scope changed.'));
  const failed = vi.fn();
  function Reference({ existingItems }: { existingItems: StoryEntityMentionItem[] }) {
    const none = { characters: [], locations: [], timelineEvents: [], documents: [] };
    const scope = { editor, enabled: true, projectId: null, documentId: 'reference', manuscriptId: null };
    const mentions = useEntityMentionMenu({
      ...none,
      ...scope,
      existingItems,
      onPickExisting: pick,
      onMentionError: failed,
    });
    // Shows the number of entries, which is enough to tell that the menu is open and whose entries
    // it holds.
    return mentions.menu && <p data-entity-mention-menu>{mentions.items.length}</p>;
  }
  await openChapter();
  await redraw(<Reference existingItems={[]} />);
  await write('@zz');
  await press('Enter');
  // Without an entry to choose, the editor handles Enter.
  expect([events, pick.mock.calls.length]).toEqual([['Enter'], 0]);

  const ring: StoryEntityMentionItem = { id: 'ring', label: 'Ring', entityType: 'item' };
  await redraw(<Reference existingItems={[ring]} />);
  await act(async () => void editor.commands.setContent('<p>@zz</p>'));
  await act(async () => void editor.commands.setTextSelection(4));
  await press('Tab');
  // A failed pick reports its message and leaves the menu open with its entry, so the second Tab
  // can try again.
  expect([failed.mock.calls, menu()?.textContent]).toEqual([[['Reference scope changed.']], '1']);
  await press('Tab');
  expect(pick.mock.lastCall).toEqual([ring, { query: 'zz', from: 1, to: 4 }]);
  expect(menu()).toBeNull();
});

test('the name stands at once, and only its link waits for the host', async () => {
  await openChapter('<p><em>so</em></p>');
  await act(async () => void editor.commands.setTextSelection(3));
  // The promise's executor runs at once and replaces this placeholder, so `fail` rejects the link
  // when the test decides.
  let fail = (_reason: Error) => {};
  links.mockReturnValue(new Promise((_, reject) => (fail = reject)));
  for (const letters of [' @tam', 'and @The Pilot', 'left']) {
    await write(letters);
    if (menu()) await press('Enter');
  }
  // An alias typed in full, "The Pilot", stays as the author wrote it. The mentions and the spaces
  // after them keep the italics of the text around them.
  expect(serializeRichTextHtml(editor)).toMatch(
    /^<p><em>so <span [^>]*>Tam<\/span> and <span [^>]*>The Pilot<\/span> left<\/em><\/p>$/,
  );
  await act(async () => fail(new Error('The disk is full.')));
  expect(document.body.textContent).toContain('The disk is full.');
});

test('whoever shows links learns of a mention', async () => {
  await openChapter('<p></p>');
  const { store } = storyList('link', 'p');
  // Read before the mention is made; the counter must rise by exactly one.
  const { changes } = store.getState();
  await write('@tam');
  await press('Enter');
  expect(store.getState().changes).toBe(changes + 1);
});

test('a name that is found later leaves the author where he is by then', () => {
  editor = editorWith('<p>@tam walked</p>');
  editor.commands.setTextSelection(12);
  editor.commands.insertEntityMention(
    { entityType: 'character', entityId: 'tam', label: 'Tamar' },
    { from: 1, to: 5 },
  );
  editor.commands.insertContent('!');
  expect(plain()).toBe('Tamar walked!');
});

test('a sentence in which nobody is known ends with a new paragraph, not with a new character', async () => {
  await openChapter();
  await write('I met @bo yesterday.');
  // A full stop is allowed in a name, so the rest of the sentence still counts as a query and the
  // create entry is active. Enter must go to the editor all the same.
  expect(active()).toContain('Create "bo yesterday."');
  await press('Enter');
  expect([events, document.querySelector('[role="dialog"]')]).toEqual([['Enter'], null]);
});

test('a mention is not written into another text', async () => {
  await openChapter();
  await write('@Jonas');
  await press('Enter');
  let answer = (_saved: unknown) => {};
  // Holds the save open, so that the text can be exchanged while it runs.
  characterSave.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  await click(button('Create'));
  // The new text is the same, at the same position, so comparing the letters alone wouldn't reveal
  // the exchange.
  await act(async () => loadHtml(editor, '<p>@Jonas</p>'));
  await redraw(tool(neap));
  await act(async () => answer({ character: { id: 'new', name: 'Jonas' } }));
  expect(serializeRichTextHtml(editor)).toBe('<p>@Jonas</p>');
  expect(document.body.textContent).toContain('Mention text changed before it could be linked.');
});

test('a name that is new becomes a place in the chosen book', async () => {
  await openChapter();
  await write('@Orrinmere');
  // The second button creates a location; the first would create a character.
  await click(menu()?.querySelectorAll('button')[1] as HTMLElement);
  expect(document.querySelector('h2')?.textContent).toBe('Create location "Orrinmere"');
  // The scope starts with the book that the chapter belongs to, and the dialog puts the focus
  // there.
  expect([field('Book scope').value, document.activeElement]).toEqual(['book', field('Book scope')]);
  // The empty choice stands for the whole project and is saved as a null `manuscriptId`.
  await enter(field('Book scope'), '');
  await enter(field('Parent location'), 'bay');
  await click(button('Create'));
  expect(locationSave.mock.calls[0]?.[0]).toMatchObject({
    projectId: 'p',
    linkDocumentId: 'ebb',
    manuscriptId: null,
    parentLocationId: 'bay',
    name: 'Orrinmere',
    locationType: 'other',
    color: '#f472b6',
  });
  expect([plain(), document.querySelector('[role="dialog"]')]).toEqual(['Orrinmere ', null]);
});

test('a character that could not be linked is not made twice', async () => {
  await openChapter();
  await write('@Jonas');
  await press('Enter');
  // The character is saved, but linking it fails once.
  links.mockRejectedValueOnce(new Error('The disk is full.'));
  // Goes to the focused field of the dialog, so Enter there must submit it as the button does. The
  // constant hides the imported `enter` in this test.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true });
  await act(async () => void document.activeElement?.dispatchEvent(enter));
  expect(document.body.textContent).toContain('The disk is full.');
  expect(plain()).toBe('@Jonas');
  await click(button('Create'));
  // The second attempt uses the character that was already saved and repeats just the link, so the
  // count stays at one.
  expect([characterSave.mock.calls.length, plain()]).toEqual([1, 'Jonas ']);

  editor.view.dom.focus();
  await write('@Mara');
  await press('Enter');
  await act(async () => void editor.commands.clearContent(true));
  await click(button('Create'));
  expect([characterSave.mock.calls.length, document.querySelector('[role="dialog"]')]).toEqual([1, null]);
});
