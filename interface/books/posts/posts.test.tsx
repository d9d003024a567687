// @vitest-environment jsdom
import { act, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import { workspaceAutosave } from '../../editor/saving/workspaceAutosave';
import { createTranslator } from '../../i18n';
import { applyDocumentsUpdate } from '../../session/documentList';
import { getTerminology } from '../../session/terminology';
import { newDocument } from '../../standIn/sample';
import { button, click, drawPage, enter, field, redraw } from '../../standIn/testPage';
import { PostsPage, type PostsPageProperties } from './PostsPage';
import { readPostsChoices } from './postsChoices';
import { estimateReadTimeMinutes, getArticleExcerpt } from './postsView';

/**
 * The title is also the id, so a test can name a document by its title, for example as a
 * `parentId`. Titles must therefore be unique within a test.
 */
const make = (title: string, type: DocumentRecord['type'], more: Partial<DocumentRecord> = {}) =>
  newDocument({ id: title, projectId: 'p', type, title, ...more });
const newsletter = (title: string) => make(title, 'manuscript', { manuscriptKind: 'newsletter' });

/**
 * Shared by all tests; its calls are cleared before each one, so that counts start at zero.
 */
const onCreateIssue = vi.fn();
/**
 * Draws the page with an empty list and callbacks that do nothing. `some` is spread last, so a
 * test overrides just what it needs.
 */
const page = (variant: PostsPageProperties['variant'], some: Partial<PostsPageProperties> = {}) => (
  <PostsPage
    variant={variant}
    showSeries
    projectId="p"
    documents={[]}
    terms={getTerminology(variant, createTranslator('en'))}
    selectedDocumentId={null}
    onCreateArticle={() => {}}
    onCreateIssue={onCreateIssue}
    onCreateChapter={async () => {}}
    onCreateManuscript={async () => {}}
    onSelectDocument={() => {}}
    onDeleteDocument={async () => {}}
    onDocumentsChanged={() => {}}
    {...some}
  />
);
const shown = () => document.body.textContent;
/**
 * Series cards and posts both use this heading level, so the result holds both, in the order of
 * the page.
 */
const titles = () => [...document.querySelectorAll('h3')].map(({ textContent }) => textContent);

// The page keeps its choices in local storage, where a filter set by one test would otherwise hide
// posts in the next.
beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
});

const KEY = 'lorewick.newsletters';
// Each row gives a name, the stored entries, and the expected view, order and filter. Every choice
// falls back by itself: a newer view "list" wins over the older "table", and values that aren't
// known end in the defaults.
test.each([
  ['nothing', {}, ['grid', 'newest', 'all']],
  [
    'choices of an earlier version',
    { [`${KEY}.view-mode`]: 'table', [`${KEY}.sort-order`]: 'oldest', [`${KEY}.status-filter`]: 'draft' },
    ['table', 'oldest', 'draft'],
  ],
  [
    'newer choices beside them',
    { [`${KEY}.view-mode`]: 'table', [`${KEY}.issues.view-mode`]: 'list' },
    ['list', 'newest', 'all'],
  ],
  ['an earlier name', { [`${KEY}.view-mode`]: 'compact' }, ['grid', 'newest', 'all']],
  [
    'what means nothing',
    { [`${KEY}.issues.status-filter`]: 'archived', [`${KEY}.issues.sort-order`]: 'x' },
    ['grid', 'newest', 'all'],
  ],
])('the page of issues opens with %s', (_, stored, [view, sort, filter]) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(readPostsChoices('newsletter')).toMatchObject({ view, sort, filter });
  // The page of posts has its own keys, so nothing stored for newsletters may show up there.
  expect(readPostsChoices('blog')).toMatchObject({ view: 'grid', sort: 'newest', filter: 'all' });
});

// The edges of rounding up at 200 words a minute: 200 words are exactly one minute, 201 already
// begin a second one, and an empty text takes none.
test.each([
  [0, 0],
  [1, 1],
  [200, 1],
  [201, 2],
])('%d words take %d minutes to read', (words, minutes) => {
  expect(estimateReadTimeMinutes(words)).toBe(minutes);
});

// 180 characters still fit. From 181 on, 177 are kept and an ellipsis follows. An image and a
// space that doesn't break leave no text, which gives null instead of an empty excerpt.
test.each([
  [`<p>${'a'.repeat(180)}</p>`, 'a'.repeat(180)],
  [`<p>${'a'.repeat(181)}</p>`, `${'a'.repeat(177)}…`],
  ['<p><img src="x"> &nbsp;</p>', null],
])('an excerpt is text, and short', (content, excerpt) => {
  expect(getArticleExcerpt({ content })).toBe(excerpt);
});

// "Sent" and "Kept" both count as completed, which leaves "Ebb" as the one post showing of three.
// In the series, "Spring" is hidden too, so its card tells 1 post and 200 words. "Deep" hangs
// below a part and not directly below the book, so it isn't an item of the series.
test('a filter hides posts in the list and in their series, and the head tells', async () => {
  const documents = [
    make('Ebb', 'article', { wordCount: 1000 }),
    make('Sent', 'article', { status: 'final', wordCount: 500 }),
    make('Kept', 'article', { status: 'archived' }),
    make('Tides', 'manuscript'),
    make('Neap', 'chapter', { parentId: 'Tides', wordCount: 200 }),
    make('Spring', 'chapter', { parentId: 'Tides', status: 'final', wordCount: 40 }),
    make('Part', 'part', { parentId: 'Tides' }),
    make('Deep', 'chapter', { parentId: 'Part', wordCount: 7 }),
  ];
  await drawPage(page('blog', { documents }));
  await enter(field('Status'), 'active');
  expect(shown()).toContain('1 showing · 3 total · 2 completed hidden · 1,240 words');
  // The heading of the series card comes before those of the posts.
  expect(titles()).toEqual(['Tides', 'Ebb']);
  expect(shown()).toContain('1 post · 200 words');
  expect(shown()).not.toContain('Spring');
});

test('a status and a title changed at the same time both stay, and so do the tags', async () => {
  const listed = make('Ebb', 'article', { content: '<p>Old</p>', canonicalTags: [] });
  // Newer than the list in its content, and without tags. Sending the whole listed record would
  // bring back the old content, and taking over the answer as it is would lose the tags.
  let stored: DocumentRecord = { ...listed, content: '<p>Newer than the list</p>', canonicalTags: undefined };
  const saves: (() => void)[] = [];
  const saveDocument = (change: DocumentSaveInput) =>
    new Promise((resolve) => {
      // Holds each save back until the test runs it, so that both requests are under way before
      // either is answered. Only the fields that were sent replace stored ones.
      saves.push(() => {
        stored = { ...stored, ...change } as DocumentRecord;
        resolve({ document: stored });
      });
    });
  Object.assign(window, { lorewick: { documents: { saveDocument } } });
  let documents: DocumentRecord[] = [];
  // Keeps the list in state and merges each answer into it, so the page is drawn again with the
  // result.
  function Shell() {
    const [held, setHeld] = useState([listed]);
    // Hands the current list out to the assertions below.
    documents = held;
    return page('blog', {
      documents,
      onDocumentsChanged: (changed) => setHeld((list) => applyDocumentsUpdate(list, changed)),
    });
  }

  await drawPage(<Shell />);
  await click(button('Rename Ebb'));
  await enter(field('Title'), ' Flood ');
  // The status changes while the rename dialog is open with an unsaved title.
  await enter(document.querySelector('section [aria-label="Status"]') as HTMLSelectElement, 'completed');
  await click(button('Save'));
  await act(async () => {
    for (const save of saves) save();
  });
  // The select's "completed" is stored as "final", and the spaces around "Flood" are trimmed.
  expect(documents).toMatchObject([
    { title: 'Flood', status: 'final', content: '<p>Newer than the list</p>', canonicalTags: [] },
  ]);
  expect(titles()).toEqual(['Flood']);
  expect(document.querySelector('[role="dialog"]')).toBeNull();
});

// A text is saved together with the other fields its editor knows, among them the old status. The
// new status therefore has to be sent after the pending texts, or it would be overwritten.
test('a status chosen while the text of the post is still being saved stays', async () => {
  let stored = make('Ebb', 'article', { content: 'a' });
  const saves: (() => void)[] = [];
  const saveDocument = (change: DocumentSaveInput) =>
    new Promise((resolve) => {
      saves.push(() => {
        stored = { ...stored, ...change } as DocumentRecord;
        resolve({ document: stored });
      });
    });
  Object.assign(window, { lorewick: { documents: { saveDocument } } });
  let text = { html: '' };
  // A minimal editor. The getter returns whichever `text` object is current, so assigning a new
  // one stands for typing.
  const editor = {
    get text() {
      return text;
    },
    html: () => text.html,
    countWords: () => 1,
    load: (_: string, html: string) => {
      text = { html };
    },
    setEditable() {},
  };
  const autosave = workspaceAutosave('/workspace/lorewick.db');
  autosave.open(editor, { onSaved() {}, onFailed() {} });
  autosave.saving.show(stored);
  text = { html: 'a b' };
  void autosave.saving.flush();
  // Lets the first save get under way before the text changes again.
  await act(async () => {});
  text = { html: 'a b c' };
  // Not awaited, because the saves are answered only further down.
  void autosave.close();

  await drawPage(page('blog', { documents: [stored] }));
  await enter(document.querySelector('section [aria-label="Status"]') as HTMLSelectElement, 'completed');
  // An answered save can let the next one start, so the queue is looked at again after each
  // answer.
  while (saves.length > 0) await act(async () => saves.shift()?.());
  expect(stored).toMatchObject({ status: 'final', content: 'a b c' });
});

// Submits three times: a blank title is refused, "Flood" fails to save, and "Ebb " equals the old
// title once trimmed. Only the second may reach `saveDocument`.
test('a title that cannot be saved stays in the dialog', async () => {
  const saveDocument = vi.fn(() => Promise.reject(new Error('The disk is full')));
  Object.assign(window, { lorewick: { documents: { saveDocument } } });
  await drawPage(page('blog', { documents: [make('Ebb', 'article')] }));
  await click(button('Rename Ebb'));
  await enter(field('Title'), ' ');
  await click(button('Save'));
  expect(shown()).toContain('Enter a title');
  await enter(field('Title'), 'Flood');
  await click(button('Save'));
  expect(shown()).toContain('Could not save the new title.');
  expect(field('Title').value).toBe('Flood');
  await enter(field('Title'), 'Ebb ');
  await click(button('Save'));
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  expect(saveDocument).toHaveBeenCalledTimes(1);
});

test('a title that is being saved can no longer be discarded', async () => {
  // Never settles, which keeps the dialog in its saving state.
  const saveDocument = () => new Promise(() => {});
  Object.assign(window, { lorewick: { documents: { saveDocument } } });
  await drawPage(page('blog', { documents: [make('Ebb', 'article')] }));
  await click(button('Rename Ebb'));
  await enter(field('Title'), 'Flood');
  expect(button('Close').disabled).toBe(false);
  await click(button('Save'));
  expect(button('Close').disabled).toBe(true);
});

// Covers the three ways to find the parent of an issue: the only newsletter, the one picked in the
// dialog, and the one the list is filtered by. Each creates exactly one issue.
test('a new issue goes to the newsletter that is shown; where several are, the author chooses', async () => {
  const create = () => click(button('New issue'));
  await drawPage(page('newsletter', { documents: [newsletter('Tides')] }));
  await create();
  expect(onCreateIssue).toHaveBeenLastCalledWith('Tides');

  await redraw(page('newsletter', { documents: [newsletter('Tides'), newsletter('Ropes')] }));
  await create();
  await click(button('Ropes'));
  expect(onCreateIssue).toHaveBeenLastCalledWith('Ropes');
  expect(document.querySelector('[role="dialog"]')).toBeNull();

  // With a newsletter chosen as the filter, the next issue goes there without a question.
  await enter(field('Newsletter'), 'Tides');
  await create();
  expect(onCreateIssue).toHaveBeenLastCalledWith('Tides');
  expect(onCreateIssue).toHaveBeenCalledTimes(3);
});

test('the choice of a newsletter ends with the newsletter, not with a list that is still loading', async () => {
  const key = 'lorewick.newsletters.issues.publication-filter';
  localStorage.setItem(key, 'Tides');
  // Without a project the list is empty, yet that doesn't prove the newsletter gone, so the stored
  // choice has to survive.
  await drawPage(page('newsletter', { projectId: null }));
  expect(localStorage.getItem(key)).toBe('Tides');
  const issue = make('Ebb', 'article', { articleKind: 'newsletter', parentId: 'Ropes' });
  await redraw(page('newsletter', { documents: [newsletter('Ropes'), issue] }));
  // Now a project is there without "Tides", so the filter falls back to all and the issue of
  // "Ropes" becomes visible.
  expect(localStorage.getItem(key)).toBe('all');
  expect(titles()).toEqual(['Ropes', 'Ebb']);
});

test('a newsletter that was found by the search shows its own issues', async () => {
  const documents = [
    ...['Tides', 'Winds'].map(newsletter),
    make('May', 'article', { parentId: 'Tides' }),
    make('June', 'article', { parentId: 'Winds' }),
  ];
  // Selecting a newsletter sets the filter to it, which hides the issue of the other one.
  await drawPage(page('newsletter', { documents, selectedDocumentId: 'Winds' }));
  expect(shown()).toContain('June');
  expect(shown()).not.toContain('May');
});
