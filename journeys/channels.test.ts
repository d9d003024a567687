/*
 * Calls the operations of the bridge directly and checks their answers, the files on disk and what
 * the host refuses. Most tests share one application and begin with a workspace of their own,
 * while those that need a damaged library or a look at the whole data folder start another.
 * Operations are called by name through one helper, which turns a failure into its message, so
 * results and refusals are compared in the same way. Unsaved text is simulated by replacing the
 * two hooks by which the page reports and saves it.
 */
import {
  cpSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeAll, describe, expect, test } from 'vitest';
import type {} from '../interface/bridge/shell';
import { ownApplication, sharedApplication } from './application';
import { type Application, PIXEL, readDatabase, removeFolder, temporaryFolder } from './launch';

let application: Application;
let page: Application['page'];
beforeAll(async () => {
  application = await sharedApplication();
  page = application.page;
});

/**
 * Collects the temporary folders of the running test, so that they are removed even if it fails
 * halfway.
 */
const folders: string[] = [];
function folder(): string {
  folders.push(temporaryFolder());
  return folders.at(-1) as string;
}
// Emptying the list with splice keeps the next test from removing the same folders again.
afterEach(() => folders.splice(0).forEach(removeFolder));

/** Calls an operation of `window.lorewick`. Returns its result, or its error message. */
const askFrom = (asking: Application['page'], operation: string, sent: unknown[]): Promise<unknown> =>
  asking.evaluate(
    (name, args) => {
      type Operation = (...input: unknown[]) => Promise<unknown>;
      // Follows the name from the bridge down to the function: "workspace.create" first gives the
      // member "workspace" and then its "create".
      const operate = name
        .split('.')
        .reduce(
          (member, part) => member[part] as never,
          window.lorewick as unknown as Record<string, unknown>,
        );
      // A rejected call becomes a plain string here. A test can then compare a refusal like a
      // result, without catching anything itself.
      return (operate as unknown as Operation)(...args).catch((error: Error) => error.message);
    },
    operation,
    sent,
  );
const ask = (operation: string, ...sent: unknown[]) => askFrom(page, operation, sent);

const openPaths = () =>
  page.evaluate(async () => {
    const { workspacePath, databasePath } = await window.lorewick.documents.getInitialDocument();
    return { workspacePath, databasePath };
  });

/** Creates a book with one chapter, and simulates an editor with a sentence that isn't saved yet. */
async function writeSentence(sentence: string): Promise<string> {
  const ids = await application.makeBook();
  // The chapter is saved empty, and its sentence exists only in the closure made here. It reaches
  // the database when something calls the flush hook, which is what the tests observe.
  return page.evaluate(
    async (text, ids) => {
      const { documents } = window.lorewick;
      const { id } = (await documents.createChapter({ ...ids, title: 'Ebb' })).document;
      let isSaved = false;
      Object.assign(window, {
        __lorewickFlushPendingSave: async () => {
          // The sentence is written once. A second flush does nothing, so it can't write into a
          // workspace that was opened in the meantime.
          if (!isSaved) await documents.saveDocument({ id, content: `<p>${text}</p>` });
          isSaved = true;
        },
        __lorewickHasPendingSave: () => !isSaved,
      });
      return id;
    },
    sentence,
    ids,
  );
}

/**
 * Reads the file in the given folder and not the open workspace, so two workspaces can be compared
 * whichever is open.
 */
const chapters = (workspacePath: string) =>
  readDatabase(join(workspacePath, 'lorewick.db'), "SELECT content FROM documents WHERE type = 'chapter'");

test('what every area is asked to keep is in the file of the workspace', async () => {
  await application.startWorkspace('Roads');
  const text = join(folder(), 'Tide table.md');
  writeFileSync(text, 'High water at six.');
  application.answerDialogs({ title: 'Import writing files', answer: [text] });
  const answers = await page.evaluate(async () => {
    const bridge = window.lorewick;
    const { snapshot } = await bridge.workspace.createFirstBook({ title: 'Low Water' });
    const { workspacePath, project } = snapshot;
    const projectId = project?.id as string;
    const book = snapshot.documents.find(({ type }) => type === 'manuscript');
    const ids = { projectId, manuscriptId: book?.id as string };
    const { document } = await bridge.documents.createChapter({ ...ids, title: 'Ebb' });
    await bridge.documents.saveDocument({ id: document.id, content: '<p>One.</p>', wordCount: 1 });
    // The second save is what leaves an earlier version to go back to. The test restores the first
    // revision in the list and expects "One." again.
    await bridge.documents.saveDocument({ id: document.id, content: '<p>Two.</p>', wordCount: 1 });
    const [revision] = await bridge.documents.listRevisions({ documentId: document.id });
    await bridge.documents.restoreRevision({ revisionId: revision?.id as string });
    await bridge.comments.create({ projectId, documentId: document.id, body: 'Which tide?', excerpt: 'One' });
    const { organization } = await bridge.organizations.save({ ...ids, name: 'Pilots' });
    const item = await bridge.items.save({ ...ids, name: 'Sextant' });
    await bridge.links.create({
      projectId,
      sourceType: 'organization',
      sourceId: organization.id,
      targetType: 'item',
      targetId: item.id,
    });
    await bridge.tags.create({ workspacePath, name: 'Sea', colorKey: 'blue' });
    await bridge.references.save({
      workspacePath,
      type: 'phrase',
      content: 'Time and tide wait for no man.',
      title: '',
      source: '',
      attribution: '',
      context: '',
      favorite: false,
      bookIds: [],
    });
    // No paths are given, so the host asks with a dialog. Its answer, the file "Tide table.md",
    // was prepared above, and the title comes from the file name.
    const imported = await bridge.documents.importDocuments({ projectId, filePaths: [] });
    await bridge.workspace.savePreferences({ navOrderMode: 'custom', locale: 'en' });
    return {
      comments: await bridge.comments.countBook(ids),
      imported: imported.importedDocuments.map(({ title }) => title),
      found: (await bridge.search.getWorkspaceCorpus()).items.map(({ name }) => name),
    };
  });
  expect(answers).toEqual({ comments: 1, imported: ['Tide table'], found: ['Sextant'] });
  // Each value is fetched by a query of its own and all come back as one row. The preference is
  // stored as a setting under another spelling of its name.
  const [rows] = await application.rows(`SELECT
    (SELECT content FROM documents WHERE title = 'Ebb') AS chapter,
    (SELECT body FROM document_comments) AS comment,
    (SELECT count(*) FROM links) AS links,
    (SELECT value FROM workspace_settings WHERE key = 'nav_order_mode') AS mode`);
  expect(rows).toEqual({ chapter: '<p>One.</p>', comment: 'Which tide?', links: 1, mode: 'custom' });
});

describe('the text that only the editor holds', () => {
  test('goes into its own workspace when a copy of that one is connected', async () => {
    await application.startWorkspace('Tides');
    const { workspacePath } = await openPaths();
    await writeSentence('The lamp stayed lit.');
    const copy = join(folder(), 'copy');
    // The copy is made while the sentence is still unsaved, so its chapter is empty. Text that
    // turned up there later could only come from a save into the wrong workspace.
    cpSync(workspacePath, copy, { recursive: true });

    // No dialog answer has been prepared yet, so this call stands for an author who cancels.
    expect(await ask('workspace.pickDirectory')).toEqual({ canceled: true, snapshot: null });
    application.answerDialogs({ title: 'Import workspace folder', answer: copy });
    expect(await ask('workspace.pickDirectory')).toMatchObject({ snapshot: { workspacePath: copy } });
    expect(chapters(workspacePath)).toEqual([{ content: '<p>The lamp stayed lit.</p>' }]);
    // The sentence was saved before the switch, to the workspace it was written in. Saving after
    // the switch would have put it here.
    expect(chapters(copy)).toEqual([{ content: '' }]);

    // Deleting the open workspace needs another one to go to, and the one that was open before
    // takes its place.
    expect(await ask('workspace.deleteDirectory', { workspacePath: copy })).toMatchObject({
      snapshot: { workspacePath },
      workspaces: { activePath: workspacePath },
    });
    // The folder itself is gone from the disk, not just its entry in the list.
    expect(readdirSync(join(copy, '..'))).toEqual([]);
  });

  test('stays where it is while the other workspace can not be opened', async () => {
    await application.startWorkspace('Harbour');
    const { workspacePath } = await openPaths();
    await writeSentence('The tide went out.');
    const damaged = folder();
    // The file has the right name but 11,000 bytes of plain text, so the folder looks like a
    // workspace until its database is opened.
    writeFileSync(join(damaged, 'lorewick.db'), 'no database'.repeat(1000));
    expect(await ask('workspace.switchDirectory', damaged)).toContain('file is not a database');
    expect(await openPaths()).toMatchObject({ workspacePath });
    expect(await ask('workspace.listDirectories')).toMatchObject({ activePath: workspacePath });
    // Reading the old paths could still work with a closed database. Creating a project shows that
    // it also takes new data.
    await ask('project.create', { name: 'Afterwards' });
    expect(await application.rows("SELECT name FROM projects WHERE name = 'Afterwards'")).toHaveLength(1);
    // The sentence was saved before the switch was tried, and stays saved although the switch
    // failed.
    expect(chapters(workspacePath)).toEqual([{ content: '<p>The tide went out.</p>' }]);
  });

  test('keeps the workspace open when it can not be saved', async () => {
    await application.startWorkspace('Reef');
    const { workspacePath } = await openPaths();
    const before = await ask('workspace.listDirectories');
    // The page now reports unsaved text even after it was asked to save, as an editor would whose
    // saving fails.
    await page.evaluate(() => void Object.assign(window, { __lorewickHasPendingSave: () => true }));
    const refusal = 'Your last changes could not be saved. The workspace has been left open.';
    expect(await ask('workspace.create', { name: 'Elsewhere' })).toContain(refusal);
    expect(await ask('workspace.deleteDirectory', { workspacePath })).toContain(refusal);
    // Simulates a text that can't be saved after the new workspace was created: the new folder has to be deleted.
    await page.evaluate(() => {
      let asked = 0;
      // The first two questions are answered with false and from the third on with true. The
      // request therefore passes the earlier checks and is refused only at a later one.
      Object.assign(window, { __lorewickHasPendingSave: () => ++asked > 2 });
    });
    expect(await ask('workspace.create', { name: 'Elsewhere' })).toContain(refusal);
    expect(readdirSync(join(workspacePath, '..'))).not.toContain('elsewhere');
    // The list was read before any of the refused requests. It must be the same now, without a
    // trace of the workspace that was begun.
    expect(await ask('workspace.listDirectories')).toEqual(before);
    expect(await openPaths()).toMatchObject({ workspacePath });
    // The replaced hook stays in the page after this test. It has to report a saved text again, or
    // it would go on blocking changes of workspace.
    await page.evaluate(() => void Object.assign(window, { __lorewickHasPendingSave: () => false }));
  });
});

test('of two switches at a time the last one holds', async () => {
  await application.startWorkspace('Here');
  const here = (await openPaths()).workspacePath;
  await application.startWorkspace('There');
  const there = (await openPaths()).workspacePath;
  // The three calls start without waiting for each other. The last one asks for the workspace that
  // the first one also asked for, with the other in between, so neither finishing early nor
  // skipping a repeated path may decide the result.
  await Promise.all([here, there, here].map((path) => ask('workspace.switchDirectory', path)));
  expect(await openPaths()).toMatchObject({ workspacePath: here });
  expect(await ask('workspace.listDirectories')).toMatchObject({ activePath: here });
});

test('without an open library the page can still start one', async () => {
  const data = folder();
  const library = join(data, 'workspaces/default');
  mkdirSync(library, { recursive: true });
  // The damaged file is in the default place before the application starts, so there is no earlier
  // workspace to fall back to.
  writeFileSync(join(library, 'lorewick.db'), 'no database'.repeat(1000));
  const own = await ownApplication({ LOREWICK_USER_DATA_PATH: data });
  const askOwn = (operation: string, ...sent: unknown[]) => askFrom(own.application.page, operation, sent);
  expect(await askOwn('documents.getInitialDocument')).toContain('at least one corrupted candidate exists');
  expect(await askOwn('characters.list', 'p')).toContain('The Lorewick database is not ready.');
  // This operation reports a failure as a value, while the one above it rejects. Both forms have
  // to hold without a database.
  expect(await askOwn('tags.list', { workspacePath: library })).toEqual({ ok: false, error: 'failed' });
  expect(await askOwn('recovery.getStatus')).toMatchObject({ startupFailed: true });
  // The AI settings answer with a default provider even though no library is open.
  expect(await askOwn('ai.getProvider')).toMatchObject({ providerType: 'local' });
  await askOwn('workspace.create', { name: 'Anew' });
  // The folder name is derived from "Anew" in lower case, beside the damaged default folder.
  expect(await askOwn('documents.getInitialDocument')).toMatchObject({
    workspacePath: join(data, 'workspaces/anew'),
  });
  await own.application.pressClose();
  expect(await own.host.ended).toBe(0);
  // Starting and creating a workspace must leave the damaged file as it was, byte for byte, since
  // it may be all that an author has left.
  expect(readFileSync(join(library, 'lorewick.db'), 'utf8')).toBe('no database'.repeat(1000));
});

test('a request that was meant for another workspace changes nothing in this one', async () => {
  await application.startWorkspace('First');
  // The paths of the first workspace are kept and sent after the second was opened, as a page
  // would whose request was delayed.
  const { workspacePath, databasePath } = await openPaths();
  await application.startWorkspace('Second');
  // While the plugin is off, the graph operation is refused for that reason alone. It has to be on
  // for the changed workspace to be the cause.
  await ask('plugins.setEnabled', { pluginId: 'graph-view', enabled: true });
  // Builds the complete message that arrives in the page. The channel is passed in because it can
  // differ from the operation: "documents.saveDocument" goes through "documents:save".
  const failure = (channel: string, text: string) =>
    `Error invoking remote method 'lorewick:${channel}': Error: ${text}`;
  // Each operation refuses in its own form: some reject with a message, the cover is null, and the
  // tag is a result with an error. The whole answer is compared, so a change of form is noticed
  // too.
  for (const [operation, sent, answer] of [
    [
      'media.rename',
      [{ assetId: 'a', projectId: 'p', title: 'Map' }, databasePath],
      failure('media:rename', 'The image workspace has changed.'),
    ],
    ['media.readBookCardCover', [join(workspacePath, 'covers/a.png'), databasePath], null],
    [
      'documents.saveDocument',
      [{ id: 'a', content: '<p>Late</p>' }, databasePath],
      failure('documents:save', 'The workspace of this document is not open.'),
    ],
    ['tags.create', [{ workspacePath, name: 'Sea', colorKey: 'blue' }], { ok: false, error: 'workspace' }],
    ['references.books', [workspacePath], failure('references:books', 'Reference workspace changed.')],
    [
      'graph.getWorkspaceSnapshot',
      [workspacePath],
      failure('graph:get-workspace-snapshot', 'Graph workspace changed.'),
    ],
  ] as const)
    expect(await ask(operation, ...sent), operation).toEqual(answer);
  await ask('plugins.setEnabled', { pluginId: 'graph-view', enabled: false });
  // With the plugin off again, the refusal is a different one, so the earlier answer did come from
  // the check of the workspace.
  expect(await ask('graph.getSnapshot', 'p')).toContain('Enable Graph View in Plugins to use this feature.');
});

test.each([
  ['documents.saveDocument', ['text'], /: Error: Invalid request\.$/],
  ['documents.saveDocument', [{ content: '<p>Whose?</p>' }], /: Error: Invalid request\.$/],
  ['characters.list', [{ id: 1 }], /: Error: Invalid request\.$/],
  ['workspace.create', [{ name: 7 }], /Workspace name cannot be empty\./],
  ['workspace.switchDirectory', ['/nowhere'], /This workspace is unavailable\./],
  ['workspace.deleteDirectory', [{ workspacePath: '' }], /Workspace not found\./],
  ['recovery.openWorkspace', [7], { ok: false, error: 'Workspace path is required.' }],
  ['analytics.setConsent', ['true'], /Invalid analytics choice\./],
  ['analytics.track', [{ name: 'feature_opened', feature: 'My novel' }], false],
  ['find.start', [{ text: ' ' }], /Invalid Find request/],
  ['tags.list', [{ workspacePath: '/', more: 1 }], { ok: false, error: 'failed' }],
  ['references.books', [null], /Reference workspace changed\./],
  ['entityRichText.resolve', [null], /Invalid rich field request\./],
  ['media.readImageDataUrl', [{}], null],
  ['app.openExternal', ['file:///etc/passwd'], false],
])('%s answers %j, and the host goes on', async (operation, sent, answer) => {
  const received = await ask(operation, ...sent);
  // A pattern stands for a rejected call, whose message also has the channel in front. Other
  // values in the table are complete answers.
  if (answer instanceof RegExp) expect(received).toMatch(answer);
  else expect(received).toEqual(answer);
  // An ordinary request after each bad one shows that the host still answers.
  expect(await ask('app.getVersion')).toMatch(/^\d/);
});

test('a long text comes back whole, also where no file can be written', async () => {
  await application.startWorkspace('Long');
  const { projectId, manuscriptId } = await application.makeBook();
  // Each repetition has 24 UTF-16 units, so the text is over a million long. The byte order mark
  // at its start and the candle, which takes two units, would show a loss in encoding or in
  // cutting the text into pieces.
  const content = `\ufeff<p>${'The lamp 🕯 stayed lit. '.repeat(45_000)}</p>`;
  await ask('documents.createWorkspaceDocument', { projectId, type: 'note', title: 'Lamp' });
  const readBack = async (word: string) =>
    page.evaluate(
      async (text) => {
        const { documents } = window.lorewick;
        const note = (await documents.getInitialDocument()).documents.find(({ type }) => type === 'note');
        const { document } = await documents.saveDocument({ id: note?.id as string, content: text });
        // The comparison is made in the page, where the answer arrives, so only true or false has
        // to travel to the test.
        return document.content === text;
      },
      content.replace('stayed', word),
    );
  /** Reloads the page. Returns all texts, read as soon as the list of documents arrives, before they are loaded. */
  const open = async () => {
    // This runs before the scripts of the page, so the accessor is in place when the page assigns
    // its library.
    const script = await page.evaluateOnNewDocument(() => {
      let library: typeof globalThis.__lorewickLibrary;
      Object.defineProperty(globalThis, '__lorewickLibrary', {
        get: () => library,
        set(asked: typeof library) {
          library = asked;
          // The callback is attached during the assignment, ahead of any that the page attaches
          // afterwards. It sees the documents in the state in which they arrive.
          asked?.then(({ documents }) => {
            Object.assign(globalThis, { readAtOnce: documents.map(({ content: text }) => text) });
          });
        },
      });
    });
    await page.reload({ waitUntil: 'load' });
    // Otherwise the script would run again at each later load, in addition to the one that the
    // next call installs.
    await page.removeScriptToEvaluateOnNewDocument(script.identifier);
    const read = await page.waitForFunction(() => (globalThis as { readAtOnce?: string[] }).readAtOnce);
    return (await read.jsonValue()) as string[];
  };
  expect(await readBack('was')).toBe(true);
  // Only the first "stayed" is replaced, so the versions differ in a single word. Finding "was"
  // shows that this is the text just saved and not an older one.
  expect(await open()).toContain(content.replace('stayed', 'was'));
  // More documents than the page reads one by one: it then reads all texts at once.
  for (let title = 1; title <= 20; title += 1)
    await ask('documents.createChapter', { projectId, manuscriptId, title: `${title}` });
  const answers = join(application.address.dataFolder, 'browser/answers');
  // Without this folder the host can't put an answer into a file, and the same text has to reach
  // the page by another way.
  renameSync(answers, `${answers}-away`);
  expect(await readBack('is')).toBe(true);
  expect(await open()).toContain(content.replace('stayed', 'is'));
  // The application is shared, so the folder is put back for the tests that follow.
  renameSync(`${answers}-away`, answers);
});

test('a frame inside the page can ask the host for nothing', async () => {
  await application.startWorkspace('Frames');
  await page.evaluate(async () => {
    const frame = document.createElement('iframe');
    frame.srcdoc = '<p>A book</p>';
    document.body.append(frame);
    await new Promise((resolve) => frame.addEventListener('load', resolve));
  });
  // The first frame is the page itself, and the second is the one just added.
  const [, frame] = page.frames();
  // Has the form of a request from the page: a number, the channel and the arguments. It would
  // create a project if the host accepted it.
  const request = JSON.stringify([1, 'lorewick:project:create', [{ name: 'From a frame' }]]);
  const kinds = await frame?.evaluate((text) => {
    const { __lorewickRequest: send, lorewick } = globalThis as unknown as Record<
      string,
      (t: string) => void
    >;
    send?.(text);
    return [typeof send, typeof lorewick];
  }, request);
  // The function for sending exists in the frame, but the bridge doesn't. The refusal therefore
  // has to come from the host, not from a missing function.
  expect(kinds).toEqual(['function', 'undefined']);
  await ask('project.create', { name: 'From the page' });
  // The page's project was requested after the frame's and is there, so the frame's request was
  // passed over and isn't just late.
  expect(await application.rows('SELECT name FROM projects')).toEqual([{ name: 'From the page' }]);
});

test('the page is shown images of the open workspace and nothing else', async () => {
  await application.startWorkspace('Pictures');
  const { workspacePath } = await openPaths();
  const media = join(workspacePath, 'media');
  const outside = join(folder(), 'private.png');
  mkdirSync(media, { recursive: true });
  // The three files have the same valid image inside. Differences in what is shown can only come
  // from their paths and names.
  for (const path of [outside, join(media, 'Tom & Ann #1.PNG'), join(media, 'picture.db')])
    writeFileSync(path, PIXEL);
  // The link has an allowed name in the right folder, but its target is outside. A check of the
  // path alone would let it through.
  symlinkSync(outside, join(media, 'link.png'));
  // The name of the first picture has spaces, "&" and "#", which would otherwise break the
  // address: what follows "#" wouldn't be sent.
  const address = (path: string) => `lorewick-media://asset/${encodeURIComponent(path)}`;
  const shown = await page.evaluate(
    (addresses) =>
      Promise.all(
        addresses.map(
          (src) =>
            new Promise<boolean>((resolve) => {
              const image = new Image();
              image.onload = () => resolve(true);
              image.onerror = () => resolve(false);
              image.src = src;
            }),
        ),
      ),
    [
      address(join(media, 'Tom & Ann #1.PNG')),
      address(outside),
      address(join(media, 'link.png')),
      address(`${media}/../../../../../../../..${outside}`),
      address(join(media, 'picture.db')),
      `${address(media)}%E0%A4%A`,
      address(outside).replace('asset', 'other'),
    ],
  );
  // Only the first address is shown. The others are, in order, a file outside, a link to it, a
  // path that climbs out of the media folder, a file that isn't named as an image, an incomplete
  // percent sequence and another host name.
  expect(shown).toEqual([true, false, false, false, false, false, false]);
  expect(await ask('media.readImageDataUrl', join(media, 'Tom & Ann #1.PNG'))).toBe(
    `data:image/png;base64,${PIXEL.toString('base64')}`,
  );
  // Reading an image as data is a second way to the same files, so the link has to be refused here
  // as well.
  expect(await ask('media.readImageDataUrl', join(media, 'link.png'))).toBeNull();
});

test('the key of an AI provider is seen by neither page, log nor disk', async () => {
  const data = folder();
  const own = await ownApplication({ LOREWICK_USER_DATA_PATH: data });
  const key = 'sk-journey-0123456789';
  const answers = await own.application.page.evaluate(async (apiKey) => {
    const { ai, documents } = window.lorewick;
    const provider = { providerType: 'api', baseUrl: 'https://ai.invalid', model: 'big', apiKey } as const;
    const saved = await ai.saveProvider(provider);
    // Collects the provider in the three ways the page receives it: as the answer to saving, on
    // request, and with the initial document.
    return [saved.provider, await ai.getProvider(), (await documents.getInitialDocument()).aiProvider];
  }, key);
  // The page learns that a key exists, but gets neither the key nor a reference to it.
  for (const provider of answers) expect(provider).toMatchObject({ apiKeyRef: null, hasApiKey: true });
  expect(JSON.stringify(answers)).not.toContain(key);
  // The application is closed first, so that the output is complete and the files written on
  // quitting are searched too.
  await own.application.pressClose();
  expect(await own.host.ended).toBe(0);
  expect(own.host.output() + own.host.errors()).not.toContain(key);
  const files = readdirSync(data, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // Searches the raw bytes of each file, which also finds the key inside a database or another
  // binary file.
  const holders = files.filter((file) => readFileSync(join(file.parentPath, file.name)).includes(key));
  // Comparing names instead of a count makes a failure say which file holds the key.
  expect(holders.map(({ name }) => name)).toEqual([]);
});
