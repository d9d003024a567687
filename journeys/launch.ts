import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import type {} from '../interface/bridge/window';

interface DialogAnswer {
  title?: string;
  answer: string | string[] | number | null;
}

/** The smallest picture: one pixel. */
export const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

/** A process of the real host, headless, with everything that it wrote. */
export interface HostProcess {
  readonly process: ChildProcess;
  readonly output: () => string;
  readonly errors: () => string;
  /** The exit code, once the process has ended. */
  readonly ended: Promise<number | null>;
}

export function startHost(builtFolder: string, environment: NodeJS.ProcessEnv): HostProcess {
  const process_ = spawn(process.execPath, [join(builtFolder, 'host/main.js')], {
    env: { ...process.env, LOREWICK_HEADLESS: '1', ...environment },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let output = '';
  let errors = '';
  process_.stdout.on('data', (text) => {
    output += text;
  });
  process_.stderr.on('data', (text) => {
    errors += text;
  });
  const ended = new Promise<number | null>((resolve) => process_.once('close', resolve));
  return { process: process_, output: () => output, errors: () => errors, ended };
}

async function isReady(host: HostProcess): Promise<void> {
  const ready = new Promise<void>((resolve) => {
    host.process.stdout?.on('data', () => {
      if (/^ready$/m.test(host.output())) resolve();
    });
  });
  const early = host.ended.then((code) => {
    throw new Error(`The application ended with ${code} before it was ready.\n${host.errors()}`);
  });
  await Promise.race([ready, early]);
}

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.once('error', reject);
    server.listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number };
      server.close(() => resolve(port));
    });
  });
}

/** How a test reaches an application that runs. */
interface Address {
  builtFolder: string;
  dataFolder: string;
  standInFile: string;
  devtoolsPort: number;
}

export const temporaryFolder = (): string => mkdtempSync(join(tmpdir(), 'journey-'));

export interface Running extends Address {
  host: HostProcess;
}

/** Starts the application on a data folder of its own, and answers when its window shows the interface. */
export async function launch(builtFolder: string, environment: NodeJS.ProcessEnv = {}): Promise<Running> {
  const running = await startApplication(builtFolder, environment);
  await isReady(running.host);
  return running;
}

export async function startApplication(
  builtFolder: string,
  environment: NodeJS.ProcessEnv = {},
): Promise<Running> {
  const dataFolder = environment.LOREWICK_USER_DATA_PATH ?? join(temporaryFolder(), 'data');
  const standInFile = `${dataFolder}-stand-in.json`;
  writeFileSync(standInFile, '{}');
  const devtoolsPort = await freePort();
  const host = startHost(builtFolder, {
    LOREWICK_USER_DATA_PATH: dataFolder,
    LOREWICK_STAND_IN: standInFile,
    LOREWICK_DEVTOOLS_PORT: String(devtoolsPort),
    ...environment,
  });
  return { builtFolder, dataFolder, standInFile, devtoolsPort, host };
}

/** What the browser itself has asked: never anything, but whether a page may go, which the host answers. */
export const browserQuestions: string[] = [];

/** A busy machine takes its time. What still has not come then is named before the journey's own time is over. */
const LONGEST_WAIT_MS = 120_000;

/** An application with its window's page, as a journey uses it. */
export class Application {
  private constructor(
    readonly address: Address,
    readonly browser: Browser,
    readonly page: Page,
  ) {}

  static async connect(address: Address): Promise<Application> {
    const browserURL = `http://127.0.0.1:${address.devtoolsPort}`;
    const browser = await puppeteer.connect({ browserURL, defaultViewport: null });
    // The window may be reported a moment after the browser answers.
    const window = await browser.waitForTarget((target) => target.type() === 'page', {
      timeout: LONGEST_WAIT_MS,
    });
    const page = await window.page();
    if (!page) throw new Error('The application has no window.');
    page.setDefaultTimeout(LONGEST_WAIT_MS);
    page.on('dialog', (dialog) => {
      if (dialog.type() === 'beforeunload') return;
      browserQuestions.push(dialog.message());
      void dialog.dismiss();
    });
    return new Application(address, browser, page);
  }

  /** The answers that the coming dialogs get; a dialog without one counts as cancelled. */
  answerDialogs(...dialogs: DialogAnswer[]): void {
    writeFileSync(this.address.standInFile, JSON.stringify({ dialogs }));
  }

  /** Presses a button of the question that the application asks. Answers its text. */
  async answerQuestion(button: string): Promise<string | null> {
    const question = await this.page.waitForSelector('[role="dialog"] p');
    const text = await question?.evaluate(({ textContent }) => textContent);
    await this.page.locator(`[role="dialog"] button::-p-text(${button})`).click();
    return text ?? null;
  }

  /** Starts a workspace that nobody has used, and shows it. The questions of a first run are answered. */
  async startWorkspace(name = 'Journey'): Promise<void> {
    await this.page.evaluate(async (text) => {
      await window.lorewick.workspace.create({ name: text });
      await window.lorewick.workspace.markOnboardingComplete();
      await window.lorewick.analytics.setConsent(false);
    }, name);
    await this.page.reload({ waitUntil: 'load' });
  }

  /** Gives the workspace its first book, "Low Water", with chapters of these names; the next load shows them. */
  makeBook(...chapters: string[]): Promise<{ projectId: string; manuscriptId: string }> {
    return this.page.evaluate(async (titles) => {
      const { workspace, documents } = window.lorewick;
      const { snapshot } = await workspace.createFirstBook({ title: 'Low Water' });
      const book = snapshot.documents.find(({ type }) => type === 'manuscript');
      if (!book) throw new Error('The book is missing.');
      const place = { projectId: book.projectId, manuscriptId: book.id };
      for (const title of titles) await documents.createChapter({ ...place, title });
      return place;
    }, chapters);
  }

  /** Rows of the open workspace as another program finds them in the file. */
  async rows(sql: string): Promise<Record<string, unknown>[]> {
    const { activePath } = await this.page.evaluate(() => window.lorewick.workspace.listDirectories());
    return readDatabase(join(activePath, 'lorewick.db'), sql);
  }

  /** Ends the application whatever its window shows. */
  async end(host: HostProcess): Promise<void> {
    if (host.process.exitCode !== null) return;
    await this.browser.close().catch(() => {});
    host.process.kill(); // its window may be another one by now
    await host.ended;
  }

  /** What the window's close button does. */
  async pressClose(): Promise<void> {
    await this.page.close({ runBeforeUnload: true });
  }
}

/** Reads a database file with a SQLite that is not the application's. */
export function readDatabase(path: string, sql: string): Record<string, unknown>[] {
  const output = execFileSync('sqlite3', ['-readonly', '-json', path, sql], {
    encoding: 'utf8',
    maxBuffer: 100_000_000,
  });
  return output.trim() === '' ? [] : JSON.parse(output);
}

export const removeFolder = (folder: string): void => rmSync(folder, { recursive: true, force: true });
