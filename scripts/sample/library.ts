/*
 * Fills a new workspace with books, a story bible, chapters, posts and notes, using the host's own
 * database code. `makeLibrary` runs the steps in an order they depend on: the books give the ids
 * that the others refer to, the notes fill up what is missing to the planned number, and the marks
 * need a finished chapter and the story bible. The text comes from `Prose`, steered by a `Chance`
 * made from a title or a fixed word. Ids are random, and dates count back from the moment of the
 * run.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { insertDocument, type NewDocument } from '../../host/database/documents/insert';
import { ensureManuscriptCoverStored } from '../../host/database/media/bookCovers';
import { LorewickDatabase } from '../../host/workspace/lorewickDatabase';
import { WorkspaceManager } from '../../host/workspace/workspaceManager';
import { getBookSectionDefaultContent, getBookSectionDefaultTitle } from '../../shared/books/bookSections';
import { serializePartSettings } from '../../shared/books/bookStructure';
import { workspaceFeatures } from '../../shared/features/tables';
import type { SectionKind } from '../../shared/records';
import { countWordsOfHtml } from '../../shared/text/countWordsOfHtml';
import { BOOKS, type SampleBook } from './books';
import { drawCover } from './covers';
import { offerFonts } from './fonts';
import { addMarks } from './marks';
import { OPENING_CHAPTERS } from './openingChapters';
import { Prose } from './prose';
import { Chance } from './random';
import { addStoryBible } from './storyBible';

const AUTHOR = 'Odile Varnmoor';
/**
 * The total over all types, not the number of notes. `addNotes` adds only what is still missing,
 * so more books or posts mean fewer notes.
 */
const DOCUMENTS = 2000;
const DAY = 86_400_000;

/**
 * A book with the id it has in the database, which chapters, notes and the story bible use to
 * refer to it.
 */
export interface MadeBook extends SampleBook {
  id: string;
}

/**
 * Takes fractions too: 0.2 is a little under five hours ago.
 */
const daysAgo = (days: number): string => new Date(Date.now() - days * DAY).toISOString();

/** Creates a workspace in a data folder, and makes it the active one. */
export async function makeLibrary(folder: string, projectFolder: string) {
  // Holds the fonts and the drawn covers, outside the data folder. It is needed until the last
  // cover is stored, and the `finally` below removes it even when a step fails.
  const drafts = await mkdtemp(join(tmpdir(), 'lorewick-sample-'));
  try {
    await offerFonts(join(drafts, 'fonts'), projectFolder);
    const manager = new WorkspaceManager(folder);
    const path = await manager.createWorkspace('Varnmoor manuscripts');
    const ws = new LorewickDatabase(path);
    await ws.initialize();
    // Joins what is already enabled with the features of the workspace and two more. The set drops
    // ids that occur in more than one of these.
    await ws.completeOnboarding({
      enabledPluginIds: [
        ...new Set([
          ...ws.getPluginPreferences().enabledPluginIds,
          ...workspaceFeatures.map(({ id }) => id),
          'media',
          'graph-view',
        ]),
      ],
    });
    const { snapshot } = await ws.createProject({ name: 'Varnmoor manuscripts' });
    const projectId = snapshot.project?.id ?? '';
    const books = await addBooks(ws, projectId, drafts);
    await addStoryBible(ws, projectId, books, drafts);
    // All these documents go into one mutation with a single `persist` at the end, instead of one
    // for each document. `addNotes` has to stay last, because it counts what the others have
    // added.
    await ws.coordinateWorkspaceMutation(async () => {
      for (const [age, book] of books.entries()) addContents(ws, projectId, book, age);
      addPosts(ws, projectId);
      addNotes(ws, projectId, books);
      await ws.persist();
    });
    // Has to follow the contents and the story bible, as it looks for one chapter by its title and
    // for the characters and places named in it.
    await addMarks(ws, projectId, books[0]?.id ?? '');
    const documents = ws.getDocuments(projectId);
    // The documents are read before this line, while the database is open. The file is measured
    // after it, when no more writing is pending.
    await ws.closeWhenIdle();
    await manager.setActiveWorkspacePath(path);
    const { size } = await stat(ws.databasePath);
    return {
      documents: documents.length,
      words: documents.reduce((sum, { wordCount }) => sum + wordCount, 0),
      megabytes: Math.round(size / 2 ** 20),
    };
  } finally {
    await rm(drafts, { recursive: true, force: true });
  }
}

async function addBooks(ws: LorewickDatabase, projectId: string, drafts: string): Promise<MadeBook[]> {
  // The ids are made here and not on insertion, because the cover is drawn and stored under the
  // book's id before its document exists.
  const books = BOOKS.map((book) => ({ ...book, id: randomUUID() }));
  await ws.coordinateWorkspaceMutation(async () => {
    for (const [age, book] of books.entries()) {
      const { id, title, subtitle, kind, status, cover, description } = book;
      let coverImagePath: string | null = null;
      if (cover) {
        const drawn = join(drafts, `${id}.webp`);
        await drawCover(drawn, { title, author: AUTHOR, cover });
        coverImagePath = await ensureManuscriptCoverStored(ws, { id, projectId, title }, drawn);
      }
      // `age` is the place in `BOOKS`, the first being the newest. Book 0 was created 40 days ago
      // and changed just now, book 10 was created 350 days ago and changed 60 days ago. The square
      // makes older books rest longer. It would overtake the date of creation only from the 54th
      // book on.
      insertDocument(ws, {
        id,
        projectId,
        type: 'manuscript',
        title,
        subtitle: subtitle || null,
        content: description && `<p>${description}</p>`,
        manuscriptKind: kind,
        manuscriptStatus: status,
        coverImagePath,
        sortOrder: age,
        createdAt: daysAgo(40 + age * 31),
        updatedAt: daysAgo(age * age * 0.6),
      });
    }
    await ws.persist();
  });
  return books;
}

const FRONT: SectionKind[] = ['title_page', 'copyright', 'dedication', 'epigraph'];
const BACK: SectionKind[] = ['acknowledgements', 'about_author'];
/**
 * Texts for some sections of `FRONT` and `BACK`. A kind without an entry here, such as the title
 * page, gets the default content instead.
 */
const CLOSING: Partial<Record<SectionKind, string>> = {
  dedication: 'For whoever left the light on.',
  epigraph: '<em>What is written down slowly is read slowly, and that is all the difference.</em>',
  acknowledgements: 'Thanks to everybody who read this when it was longer.',
  about_author: `${AUTHOR} lives by a harbour and writes before anybody else is awake.`,
};

/** Adds a book's front and back matter, parts and chapters. */
function addContents(ws: LorewickDatabase, projectId: string, book: MadeBook, age: number): void {
  const chance = new Chance(book.title);
  const prose = new Prose(book, chance);
  // A day younger than the book itself, and last changed a little before it, so that no section is
  // older than its book.
  const times = { createdAt: daysAgo(39 + age * 31), updatedAt: daysAgo(age * age * 0.6 + 0.2) };
  // The next free position under each parent. Sections and parts share the book's count, so the
  // order of the calls to `add` is the order in the book: the front matter takes 0 to 3, the first
  // part takes 4, and the chapters inside a part start again at 0.
  const place = new Map<string, number>();
  const add = (document: Omit<NewDocument, 'projectId'> & { parentId: string }): string => {
    const sortOrder = place.get(document.parentId) ?? 0;
    place.set(document.parentId, sortOrder + 1);
    return insertDocument(ws, { projectId, sortOrder, ...times, ...document }).id;
  };
  const addSection = (sectionKind: SectionKind) =>
    add({
      parentId: book.id,
      type: 'section',
      title: getBookSectionDefaultTitle(sectionKind),
      content: CLOSING[sectionKind]
        ? `<p>${CLOSING[sectionKind]}</p>`
        : getBookSectionDefaultContent(sectionKind, AUTHOR),
      status: 'final',
      sectionKind,
    });

  FRONT.forEach(addSection);
  const opening = OPENING_CHAPTERS[book.title] ?? [];
  // Chapters written by hand come first, and generated titles fill up the rest, so `book.chapters`
  // counts both. The position in this list is also the position in `opening`.
  const titles = [
    ...opening.map(({ title }) => title),
    ...prose.chapterTitles(book.chapters - opening.length),
  ];
  // Stays the book itself when the book has no parts. Otherwise each new part replaces it before
  // the part's first chapter is added.
  let parent = book.id;
  for (const [at, title] of titles.entries()) {
    // Spreads the chapters evenly: 10 chapters in 3 parts give 4, 3 and 3. A part is added when
    // this number differs from that of the chapter before. For the first chapter that one is -1,
    // so the first part is always made. The lists below have names for four parts.
    const part = Math.floor((at * book.parts) / titles.length);
    if (book.parts && part !== Math.floor(((at - 1) * book.parts) / titles.length))
      parent = add({
        parentId: book.id,
        type: 'part',
        title: `Part ${['I', 'II', 'III', 'IV'][part]}`,
        subtitle: ['The Way Out', 'Slack Tide', 'What Was Left', 'The Way Back'][part] ?? null,
        layoutSettings: serializePartSettings(null, true),
      });
    const content = opening[at]?.html ?? prose.chapter(chance.between(...lengthOf(book)));
    // In a book of 10 chapters that isn't published, the first 4 are final, the next 2 in revision
    // and the last 4 drafts. In a published one all are final.
    const isDone = book.status === 'published' || at < titles.length * 0.4;
    add({
      parentId: parent,
      type: 'chapter',
      title,
      content,
      wordCount: countWordsOfHtml(content),
      status: isDone ? 'final' : at < titles.length * 0.6 ? 'revision' : 'draft',
    });
  }
  // Has to come after the chapters, because the back matter takes the next positions under the
  // book.
  BACK.forEach(addSection);
}

/**
 * The lowest and highest size of a generated chapter, passed on to `chance.between`. Chapters
 * written by hand ignore it.
 */
const lengthOf = ({ kind }: SampleBook): [number, number] =>
  kind === 'kids' ? [300, 700] : kind === 'novel' || kind === 'series' ? [1100, 2600] : [700, 1600];

/**
 * The newest issue comes first, as `addPosts` counts the days back from the position. The blog
 * posts take their titles from the other end of the same list.
 */
const ISSUES = [
  'The window is open again',
  'Eleven umbrellas',
  'What the clock was for',
  'A letter from the back room',
  'Three books about rain',
  'On being late',
  'The chapter that would not end',
  'Reading by the harbour',
  'A cover, and the two before it',
  'Notes from a cold month',
  'Where the marsh begins',
  'The dog has views',
  'Nineteen first lines',
  'A walk to the post office',
  'What I took out',
  'The long middle',
  'Questions that readers ask',
  'A map with a mistake in it',
  'Second thoughts',
  'The year in pencils',
];

/** Adds a newsletter with its issues, and blog posts. */
function addPosts(ws: LorewickDatabase, projectId: string): void {
  // A copy with another place, so the entry in `BOOKS` keeps its own.
  const book: SampleBook = { ...(BOOKS[5] as SampleBook), place: 'the harbour' };
  const prose = new Prose(book, new Chance('newsletter'));
  const newsletter = insertDocument(ws, {
    projectId,
    type: 'manuscript',
    title: 'Letters from the Harbour',
    subtitle: 'Every second Sunday',
    content: '<p>What I am writing, what I am reading, and the weather.</p>',
    manuscriptKind: 'newsletter',
    manuscriptStatus: 'writing',
    createdAt: daysAgo(400),
    updatedAt: daysAgo(2),
  });
  // `at` sets the age, the length and the status together. Issue 0 was created 5 days ago and is a
  // draft, issue 19 was created 271 days ago and is final. That is still later than the
  // newsletter, which began 400 days ago. Only issues have a parent, and only blog posts have a
  // target.
  const addPost = (title: string, at: number, articleKind: 'blog' | 'newsletter') => {
    const content = prose.chapter(350 + at * 12);
    insertDocument(ws, {
      projectId,
      parentId: articleKind === 'newsletter' ? newsletter.id : null,
      type: 'article',
      title,
      content,
      wordCount: countWordsOfHtml(content),
      status: at < 2 ? 'draft' : at < 4 ? 'revision' : 'final',
      articleKind,
      publicationTarget:
        articleKind === 'blog' ? (['personal_blog', 'medium', 'guest_post'] as const)[at % 3] : null,
      createdAt: daysAgo(at * 14 + 5),
      updatedAt: daysAgo(at * 14 + 2),
    });
  };
  for (const [at, title] of ISSUES.entries()) {
    addPost(title, at, 'newsletter');
    // The first 14 rounds also add a blog post, from the last title backwards: round 0 looks back
    // on "The year in pencils".
    if (at < 14) addPost(`${ISSUES.at(-1 - at)}, one year on`, at, 'blog');
  }
}

const SUBJECTS = [
  'Timeline',
  'Names to check',
  'A better ending',
  'Overheard',
  'Cut from chapter two',
  'Colours',
  'Questions',
  'What they eat',
  'Weather',
  'First line ideas',
  'The map',
  'Who knows what',
];
const COLOURS = ['default', 'amber', 'sage', 'lavender', 'rose', 'sky', 'sand', 'slate'];
const SOURCES = [
  'Tide tables, 1871 to 1902',
  'How bells are cast',
  'The price of rope',
  'Lamp oils and their smells',
  'Ferries without engines',
  'Letters in the county archive',
  'Salt marsh birds',
  'Names on the harbour wall',
];

/** Adds research, and then notes until the library has `DOCUMENTS` documents. */
function addNotes(ws: LorewickDatabase, projectId: string, books: MadeBook[]): void {
  const chance = new Chance('notes');
  // `fields` is spread last, so a caller can replace any value above it. The book only lends its
  // setting to the text: a document belongs to it only if `fields` has a `parentId`.
  const write = (
    book: MadeBook,
    fields: Partial<NewDocument> & { type: string; title: string },
    age: number,
  ) => {
    const content = new Prose(book, chance).chapter(chance.between(30, 220));
    const wordCount = countWordsOfHtml(content);
    insertDocument(ws, {
      projectId,
      content,
      wordCount,
      createdAt: daysAgo(age + 3),
      updatedAt: daysAgo(age),
      ...fields,
    });
  };
  for (const [at, title] of SOURCES.entries())
    write(chance.of(books), { type: 'research', title, sourceUrl: 'https://example.org/archive' }, at * 9);
  // The documents are counted once, at the start. With 600 of them the loop adds 1,400 notes, and
  // with `DOCUMENTS` or more it adds none.
  for (let at = ws.getDocuments(projectId).length; at < DOCUMENTS; at++) {
    const book = chance.of(books);
    // A linked note lies under its book. One that isn't names the book in its title, since nothing
    // else would connect the two.
    const isLinked = chance.next() < 0.6;
    const title = isLinked ? chance.of(SUBJECTS) : `${chance.of(SUBJECTS)}: ${book.title}`;
    write(
      book,
      { type: 'note', title, parentId: isLinked ? book.id : null, noteColorId: chance.of(COLOURS) },
      chance.between(0, 300),
    );
  }
}
