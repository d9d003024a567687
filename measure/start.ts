import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer, { type Page } from 'puppeteer-core';
import { origin } from '../host/shell/chromium/assets';
import { findBrowser } from '../host/shell/chromium/findBrowser';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import {
  Application,
  type HostProcess,
  removeFolder,
  startApplication,
  temporaryFolder,
} from '../journeys/launch';
import type { Measurement } from './measurement';

// This code runs from dist/measure-…/, beside the build that is measured.
const builtFolder = dirname(import.meta.dirname);
const title = 'The Salt Road';
const documents = 2000;

/** Creates a library for which the onboarding is done. 2,000 documents are 20 MB of text. */
async function makeLibrary(dataFolder: string, size: number): Promise<string> {
  const ws = new LorewickDatabase(join(dataFolder, 'workspaces/default'));
  await ws.initialize();
  const { snapshot } = await ws.createFirstBook({ title });
  await ws.markOnboardingComplete();
  await ws.coordinateWorkspaceMutation(async () => {
    const content = `<p>${'The road was white, and nobody had walked it. '.repeat(215)}</p>`;
    for (let number = 1; number < size; number += 1)
      ws.database.run(
        `INSERT INTO documents (id, project_id, parent_id, type, title, content, sort_order, created_at, updated_at)
         VALUES (:id, :project, :book, 'chapter', :id, :content, :number, '2024', '2024')`,
        {
          ':id': `Chapter ${number}`,
          ':project': snapshot.project?.id ?? null,
          ':book': snapshot.documents[0]?.id ?? null,
          ':content': content,
          ':number': number,
        },
      );
    await ws.persist();
  });
  await ws.closeWhenIdle();
  return ws.databasePath;
}

/** Returns how long the browser needs for an empty window, as the comparison for the application's start. */
async function openBlankWindow(): Promise<number> {
  const profile = temporaryFolder();
  const start = Date.now();
  const browser = await puppeteer.launch({
    executablePath: findBrowser() ?? '',
    headless: true,
    pipe: true,
    defaultViewport: null,
    userDataDir: profile,
    args: [
      '--app=data:text/html,<title>Blank</title>',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
  });
  const [page] = await browser.pages();
  // Not `evaluate`, whose script is lost if the browser replaces its first empty page.
  const shown = await page?.waitForFunction(
    `document.title === 'Blank' && new Promise((shown) => requestAnimationFrame(() => shown(Date.now())))`,
    { polling: 'raf' },
  );
  const shownAt = (await shown?.jsonValue()) as number;
  await browser.close();
  removeFolder(profile);
  return shownAt - start;
}

/** A script for the page: checks in each frame whether the text is shown, and returns when it was. */
const whenShown = (text: string) => `new Promise((shown) => {
  const look = () =>
    document.body?.textContent.includes(${JSON.stringify(text)}) ? shown(Date.now()) : requestAnimationFrame(look);
  look();
})`;

/** Returns when the library's sections are shown. Puppeteer's own page object would slow the start down. */
async function shownAt(devtoolsPort: number): Promise<number> {
  const browserURL = `http://127.0.0.1:${devtoolsPort}`;
  const hasWindow = async () => (await (await fetch(`${browserURL}/json/list`)).text()).includes(origin);
  while (!(await hasWindow().catch(() => false))) await wait(10);
  const browser = await puppeteer.connect({ browserURL, defaultViewport: null });
  const window = await browser.waitForTarget((target) => target.type() === 'page');
  const session = await window.createCDPSession();
  const watch = { expression: whenShown('Characters'), awaitPromise: true };
  let shown: number | undefined;
  // The script is lost if the browser's first empty page is replaced while it runs.
  while (shown === undefined)
    shown = (await session.send('Runtime.evaluate', watch).catch(() => wait(10, null)))?.result.value;
  await browser.disconnect();
  return shown;
}

/** Starts the application and measures how long it takes until the library's sections are shown. */
async function openLibrary(
  dataFolder: string,
): Promise<{ application: Application; host: HostProcess; tookMs: number }> {
  const start = Date.now();
  const { host, ...address } = await startApplication(builtFolder, { LOREWICK_USER_DATA_PATH: dataFolder });
  const tookMs = (await shownAt(address.devtoolsPort)) - start;
  return { application: await Application.connect(address), host, tookMs };
}

interface BridgedPage {
  __lorewickRequest(text: string): void;
  __lorewickReceiveFile(file: Blob, length: number): Promise<void>;
  snapshotMs?: number;
}

/** Measures how long the page waits for the library: the first time, and again when nothing has changed. */
async function readSnapshots(page: Page): Promise<{ firstMs: number; againMs: number }> {
  await page.evaluateOnNewDocument(() => {
    const bridged = window as unknown as BridgedPage;
    let askedAt = 0;
    /** Wraps a global function of the page, which the host or the bridge sets only later. */
    const wrap = <Name extends '__lorewickRequest' | '__lorewickReceiveFile'>(
      name: Name,
      around: (given: BridgedPage[Name]) => BridgedPage[Name],
    ) => {
      let given = bridged[name];
      Object.defineProperty(bridged, name, {
        get: () => around(given),
        set: (next) => {
          given = next;
        },
      });
    };
    wrap('__lorewickRequest', (send) => (text) => {
      if (text.includes('get-initial-document')) askedAt ||= performance.now();
      send(text);
    });
    wrap('__lorewickReceiveFile', (receive) => async (file, length) => {
      await receive(file, length);
      bridged.snapshotMs ??= performance.now() - askedAt;
    });
  });
  await page.reload();
  const first = await page.waitForFunction(() => (window as unknown as BridgedPage).snapshotMs);
  const againMs = await page.evaluate(async () => {
    const asked = performance.now();
    await window.lorewick.documents.getInitialDocument();
    return performance.now() - asked;
  });
  return { firstMs: (await first.jsonValue()) as number, againMs };
}

async function end(application: Application, host: HostProcess): Promise<void> {
  await application.pressClose();
  await host.ended;
}

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;

export async function measure(): Promise<Measurement[]> {
  const folder = temporaryFolder();
  const dataFolder = join(folder, 'data');
  const databasePath = await makeLibrary(dataFolder, documents);
  const smallFolder = join(folder, 'small');
  await makeLibrary(smallFolder, 20);
  const blank: number[] = [];
  const starts: number[] = [];
  const smallStarts: number[] = [];
  const snapshots: number[] = [];
  const returns: number[] = [];
  for (let round = 0; round < 5; round += 1) {
    blank.push(await openBlankWindow());
    const { application, host, tookMs } = await openLibrary(dataFolder);
    starts.push(tookMs);
    const { firstMs, againMs } = await readSnapshots(application.page);
    snapshots.push(firstMs);
    returns.push(againMs);
    await end(application, host);
    const small = await openLibrary(smallFolder);
    smallStarts.push(small.tookMs);
    await end(small.application, small.host);
  }
  const readAt = performance.now();
  await readFile(databasePath);
  const read = performance.now() - readAt;
  removeFolder(folder);
  const start = (what: string, took: number[], aim: string): Measurement => ({
    what: `Start until the interface shows ${what}`,
    value: `${(median(took) / median(blank)).toFixed(2)} times`,
    against: `${median(took)} ms; the same browser with a blank window: ${median(blank)} ms`,
    aim,
  });
  return [
    start(`a library of ${documents} documents`, starts, '2 times'),
    start('one of 20', smallStarts, '1.8 times'),
    {
      what: `Snapshot of ${documents} documents until the page has it`,
      value: `${median(snapshots).toFixed(0)} ms`,
      against: `reading the same bytes from a file: ${read.toFixed(0)} ms`,
      aim: '500 ms',
    },
    {
      what: 'The same when the author returns to the window and nothing changed',
      value: `${median(returns).toFixed(0)} ms`,
      against: `the first time: ${median(snapshots).toFixed(0)} ms`,
      aim: '50 ms',
    },
  ];
}
