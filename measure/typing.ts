import { dirname, join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { build } from 'vite';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import { Application, launch, removeFolder, temporaryFolder } from '../journeys/launch';
import { openDocument } from '../journeys/writing';
import { onBarePage } from './bare/page';
import { longestTask, type Measurement } from './measurement';
import { longChapter } from './text/chapter';

const builtFolder = dirname(import.meta.dirname);
const root = dirname(builtFolder);
const title = 'A Long Night';
/** The sentences to type into the middle of a chapter. Pauses between them give autosave the time to run. */
const sentences = [
  'She waited for the bell. ',
  'It did not ring, and the lamp stayed lit. ',
  'Then it rang. ',
];

async function makeLibrary(dataFolder: string): Promise<void> {
  const ws = new LorewickDatabase(join(dataFolder, 'workspaces/default'));
  await ws.initialize();
  const { snapshot } = await ws.createFirstBook({ title: 'Low Water' });
  await ws.markOnboardingComplete();
  const [book] = snapshot.documents;
  if (!book) throw new Error('The book is missing.');
  const { document } = await ws.createChapter({ projectId: book.projectId, manuscriptId: book.id, title });
  await ws.saveDocument({ id: document.id, title, content: longChapter(), wordCount: 20_000 });
  await ws.closeWhenIdle();
}

/** For comparison: shows the chapter in an editor with ProseMirror alone. */
async function showBareEditor(page: Page): Promise<void> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      target: 'chrome120',
      lib: { entry: join(root, 'measure/bare/editor.ts'), formats: ['iife'], name: 'bare' },
    },
  });
  const [output] = Array.isArray(built) ? built : [built];
  const script = output && 'output' in output ? output.output[0].code : '';
  await page.setContent(
    `<!doctype html><style>.ProseMirror { width: 672px; margin: auto; font: 18px/1.75 serif; white-space: pre-wrap; outline: 0 }</style>${longChapter()}`,
  );
  await page.addScriptTag({ content: script });
}

interface Typing {
  /** The time from each key press to the next frame. */
  keysMs: number[];
  longestTaskMs: number;
}

async function typeInto(page: Page): Promise<Typing> {
  await page.bringToFront();
  const paragraph = await page.waitForSelector('.ProseMirror > p:nth-of-type(400)');
  await paragraph?.scrollIntoView();
  await paragraph?.click();
  await page.keyboard.type(sentences[0] ?? '', { delay: 50 });
  await page.evaluate(() => {
    const keysMs: number[] = [];
    Object.assign(window, { keysMs });
    let pressedAt = 0;
    addEventListener(
      'keydown',
      ({ timeStamp }) => {
        pressedAt = timeStamp;
      },
      true,
    );
    // The editor inserts the letter at "keypress". A message posted from the next frame arrives after it is painted.
    addEventListener(
      'keypress',
      () => {
        const start = pressedAt;
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => keysMs.push(performance.now() - start);
        requestAnimationFrame(() => port2.postMessage(null));
      },
      true,
    );
  });
  await page.tracing.start({ categories: ['devtools.timeline', 'toplevel'] });
  for (const sentence of [...sentences, ...sentences]) {
    await page.keyboard.type(sentence, { delay: 50 });
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
  const trace = await page.tracing.stop();
  const keysMs = await page.evaluate(() => (window as unknown as Typing).keysMs);
  return { keysMs, longestTaskMs: longestTask(trace) };
}

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;

export async function measure(): Promise<Measurement[]> {
  const folder = temporaryFolder();
  const dataFolder = join(folder, 'data');
  await makeLibrary(dataFolder);
  const { host, ...address } = await launch(builtFolder, { LOREWICK_USER_DATA_PATH: dataFolder });
  const application = await Application.connect(address);
  try {
    await openDocument(application.page, title);
    const ours = await typeInto(application.page);
    const bare = await onBarePage(async (page) => {
      await showBareEditor(page);
      return typeInto(page);
    });
    return [
      {
        what: 'One key in a chapter of 20,000 words, until the next frame',
        value: `${(median(ours.keysMs) / median(bare.keysMs)).toFixed(2)} times`,
        against: `${median(ours.keysMs).toFixed(1)} ms; bare ProseMirror: ${median(bare.keysMs).toFixed(1)} ms`,
        aim: '1.5 times',
      },
      {
        what: 'Longest task while typing and saving there',
        value: `${ours.longestTaskMs.toFixed(0)} ms`,
        against: `bare ProseMirror: ${bare.longestTaskMs.toFixed(0)} ms`,
        aim: '50 ms',
      },
    ];
  } finally {
    await application.end(host);
    removeFolder(folder);
  }
}
