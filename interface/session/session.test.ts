// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DocumentRecord, DocumentResult, ImportProgress, WorkspaceSnapshot } from '../../shared/records';
import { createSessionCallbacks } from '../shell/callbacks';
import { createStandInState } from '../standIn/standIn';
import { createChapter, createManuscript, getNextChapterTitle } from './create';
import { importDocuments } from './importDocuments';
import { refreshWorkspaceData } from './refresh';
import { loadWorkspace } from './snapshot';
import { checkWhatsNew, createFirstBook, dismissWhatsNew } from './startupDialogs';
import { initialSessionState, type ReleaseNoteEntry } from './store';
import { later, openTestSession } from './testSession';

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

describe('returning to the window', () => {
  const answerWith = (change: Partial<WorkspaceSnapshot>) => {
    const read = later<WorkspaceSnapshot>();
    const session = openTestSession({}, { documents: { getInitialDocument: () => read.promise } });
    const { snapshot } = session.host;
    const documents = snapshot.documents.map((document) => ({ ...document, title: 'from the disk' }));
    return {
      ...session,
      finish: async (refresh: Promise<void>) => {
        read.answer(structuredClone({ ...snapshot, documents, ...change }));
        await refresh;
      },
    };
  };
  const titles = (documents: { title: string }[]) => new Set(documents.map(({ title }) => title));

  test('brings what changed on the disk', async () => {
    const session = answerWith({});
    await session.finish(refreshWorkspaceData(session.ctx));
    expect(titles(session.state().documents)).toEqual(new Set(['from the disk']));
    expect(session.state().workspaceRefreshing).toBe(false);
  });

  test('never overwrites a save made since the request, yet takes the rest', async () => {
    const project = { ...createStandInState().snapshot.project, name: 'Renamed' };
    const session = answerWith({ project: project as WorkspaceSnapshot['project'] });
    const refresh = refreshWorkspaceData(session.ctx);
    const [saved] = session.state().documents;
    if (!saved) throw new Error('The sample has no documents.');
    createSessionCallbacks(session.ctx).onDocumentSaved({ ...saved, title: 'just saved' });
    await session.finish(refresh);
    expect(session.state().documents[0]?.title).toBe('just saved');
    expect(session.state().project?.name).toBe('Renamed');
  });

  test.each<[string, Partial<WorkspaceSnapshot>]>([
    ['workspace', { workspacePath: '/elsewhere' }],
    ['project', { project: createStandInState().snapshot.projects[1] ?? null }],
  ])('drops the answer of another %s whole', async (_, change) => {
    const session = answerWith({ ...change, enabledPluginIds: [] });
    const before = session.state();
    await session.finish(refreshWorkspaceData(session.ctx));
    expect(session.state()).toEqual(before);
  });

  test('drops an answer from before the page went on with the version of another computer', async () => {
    const session = answerWith({ projects: [] });
    const refresh = refreshWorkspaceData(session.ctx);
    session.ctx.store.setState({ continuations: 1 });
    await session.finish(refresh);
    expect(session.state().projects).not.toEqual([]);
  });

  test('asks once for focus and visibility, and not at all during a backup', async () => {
    const getInitialDocument = vi.fn(() => new Promise<never>(() => {}));
    const { ctx } = openTestSession({}, { documents: { getInitialDocument } });
    ctx.work.nativeBackupRequestId = 'backup';
    void refreshWorkspaceData(ctx);
    expect(getInitialDocument).not.toHaveBeenCalled();
    ctx.work.nativeBackupRequestId = null;
    void refreshWorkspaceData(ctx);
    void refreshWorkspaceData(ctx);
    expect(getInitialDocument).toHaveBeenCalledOnce();
  });
});

test('records of another project or workspace never land in the list', () => {
  const session = openTestSession();
  const callbacks = createSessionCallbacks(session.ctx);
  const { documents } = session.state();
  callbacks.onDocumentsChanged(session.host.documents.filter(({ projectId }) => projectId === 'sketches'));
  expect(session.state().documents).toBe(documents);
  // A copied workspace has projects with the same ids.
  session.ctx.store.setState({ databasePath: '/copy/lorewick.db' });
  callbacks.onDocumentsChanged(documents.slice(1));
  expect(session.state().documents).toBe(documents);
});

describe('the first load', () => {
  const start = async (operations = {}, changes = {}) => {
    const session = openTestSession(initialSessionState, operations, changes);
    await loadWorkspace(session.ctx);
    return session.state();
  };

  test.each<[string, () => Promise<WorkspaceSnapshot>]>([
    ['refuses', () => Promise.reject(new Error('damaged'))],
    ['answers nothing', async () => null as unknown as WorkspaceSnapshot],
  ])('leads to recovery when the host %s', async (_, getInitialDocument) => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(await start({ documents: { getInitialDocument } })).toMatchObject({
      workspaceError: 'Could not load the local The Lorewick workspace.',
      pluginStatus: 'error',
      workspaceReady: true,
    });
  });

  test('opens a healthy library although local storage takes nothing', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const restoreAuthorState = () => new DOMException('Full', 'QuotaExceededError');
    expect(await start({}, { restoreAuthorState })).toMatchObject({
      workspaceError: null,
      workspaceReady: true,
      pluginStatus: 'ready',
    });
    expect(log).toHaveBeenCalledOnce();
  });

  test.each([
    ['onboarding', false, null, { showOnboarding: true, showCreateFirstBook: false }],
    ['the first book', true, null, { showOnboarding: false, showCreateFirstBook: true }],
  ])('asks for %s', async (_, onboardingComplete, project, expected) => {
    const { snapshot } = createStandInState({ onboardingComplete, project });
    expect(await start({ documents: { getInitialDocument: async () => snapshot } })).toMatchObject(expected);
  });
});

describe('creating', () => {
  test('a double click makes one book, which opens on its first chapter', async () => {
    const session = openTestSession();
    await Promise.all([createManuscript(session.ctx), createManuscript(session.ctx)]);
    const { documents, activeBookId, selectedDocumentId, activeSection } = session.state();
    const titleOf = (id: string | null) => documents.find((document) => document.id === id)?.title;
    expect(documents.filter(({ type }) => type === 'manuscript')).toHaveLength(3);
    expect([activeSection, titleOf(activeBookId), titleOf(selectedDocumentId)]).toEqual([
      'editor',
      'Book 3',
      'Chapter 1',
    ]);
  });

  test('a chapter gets no name that one in a part has', () => {
    const pages = [
      { id: 'one', type: 'chapter', parentId: 'book', title: 'Chapter 1' },
      { id: 'part', type: 'part', parentId: 'book', title: 'Part I' },
      { id: 'two', type: 'chapter', parentId: 'part', title: 'Chapter 2' },
    ].map((page, sortOrder) => ({ ...page, sortOrder, createdAt: '' }) as DocumentRecord);
    expect(getNextChapterTitle(pages, openTestSession().ctx.terms(), 'book')).toBe('Chapter 3');
  });

  test('a chapter that arrives after a switch of the project stays out of the list', async () => {
    const created = later<DocumentResult>();
    const session = openTestSession({}, { documents: { createChapter: () => created.promise } });
    const creation = createChapter(session.ctx, 'low-water');
    session.ctx.store.setState({ project: session.host.snapshot.projects[1] ?? null, documents: [] });
    const [document] = session.host.documents;
    if (document) created.answer({ document, documents: session.host.documents });
    await creation;
    expect(session.state()).toMatchObject({ documents: [], selectedDocumentId: null, activeSection: 'home' });
  });

  test('a post leaves the book that was open before', async () => {
    const { ctx, state } = openTestSession({ activeBookId: 'low-water' });
    await createSessionCallbacks(ctx).onCreateArticle();
    expect(state()).toMatchObject({ activeSection: 'editor', activeBookId: null });
  });

  test('a chapter that could not be made is told of', async () => {
    const refuse = () => Promise.reject(new Error('The disk is full.'));
    const { ctx, told, state } = openTestSession({}, { documents: { createChapter: refuse } });
    await createSessionCallbacks(ctx).onCreateChapter('low-water');
    expect(told).toEqual(['The disk is full.']);
    expect(state()).toMatchObject({ activeSection: 'home', navStack: [] });
  });

  test('a book that could not be made leaves its dialog open, one without its first chapter does not', async () => {
    const refuse = () => Promise.reject(new Error('The disk is full.'));
    const noBook = openTestSession({}, { documents: { createManuscript: refuse } });
    await expect(createManuscript(noBook.ctx, { title: 'Ebb' })).rejects.toThrow('full');
    const noChapter = openTestSession({}, { documents: { createChapter: refuse } });
    await createManuscript(noChapter.ctx, { title: 'Ebb' });
    expect([noBook.told, noChapter.told]).toEqual([[], ['The disk is full.']]);
    expect(noChapter.state().activeSection).toBe('project');
  });

  test('the first book is greeted, and a later one is not', async () => {
    const { snapshot } = createStandInState();
    const operations = { workspace: { createFirstBook: async () => ({ snapshot }) } };
    const session = openTestSession({ documents: [], project: null, showCreateFirstBook: true }, operations);
    await createFirstBook(session.ctx, { title: 'Low Water' });
    expect(session.state()).toMatchObject({
      firstBookReadyManuscriptId: 'low-water',
      showCreateFirstBook: false,
    });
    session.ctx.store.setState({ firstBookReadyManuscriptId: null });
    await createFirstBook(session.ctx, { title: 'Another' });
    expect(session.state().firstBookReadyManuscriptId).toBeNull();
  });
});

test.each([
  ['a first run', null, false, '0.1.24'],
  ['the same version', '0.1.24', false, '0.1.24'],
  ['an update with notes', '0.1.20', true, '0.1.20'],
  ['a return to an older version', '0.2.0', false, '0.1.24'],
])("what's new after %s", (_, lastSeen, isShown, remembered) => {
  const key = 'lorewick.last-seen-app-version';
  if (lastSeen) localStorage.setItem(key, lastSeen);
  const notes: ReleaseNoteEntry[] = [{ version: '0.1.23', date: '', highlights: { en: [], el: [] } }];
  const releaseNotesSince = (since: string) => notes.filter(({ version }) => version > since);
  const { ctx, state } = openTestSession({ appVersion: '0.1.24' }, {}, { releaseNotesSince });
  checkWhatsNew(ctx);
  expect([state().showWhatsNew, localStorage.getItem(key)]).toEqual([isShown, remembered]);
  dismissWhatsNew(ctx);
  expect([state().showWhatsNew, localStorage.getItem(key)]).toEqual([false, '0.1.24']);
});

test('files that are being imported are not imported once more', async () => {
  const { promise, answer } = later<never>();
  const importing = vi.fn(() => promise);
  let tell = (_: ImportProgress) => {};
  const onImportProgress = (callback: typeof tell) => {
    tell = callback;
    return () => {};
  };
  const { ctx, state, told } = openTestSession(
    {},
    { documents: { importDocuments: importing, onImportProgress } },
  );
  const first = importDocuments(ctx);
  tell({ done: 2, total: 3 });
  await importDocuments(ctx);
  expect([told, importing.mock.calls.length]).toEqual([['Importing 2 of 3…'], 1]);
  answer({ canceled: true } as never);
  await first;
  expect(state().importProgress).toBeNull();
});
