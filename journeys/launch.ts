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

/** A PNG image of one pixel. */
export const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

/** A process of the host, started without a visible window. */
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

/** What a test needs to connect to a running application. */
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

/** Starts the application, by default with a new data folder. Resolves when its window has loaded the interface. */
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

/** Messages of the browser's own dialogs, which make a test fail. Without `beforeunload`, which the host handles. */
export const browserDialogs: string[] = [];

/** The timeout of Puppeteer's waits. It is shorter than that of a test, so that the error says what is missing. */
const LONGEST_WAIT_MS = 120_000;

/** A running application: its window's page, and functions for tests. */
export class Application {
  private constructor(
    readonly address: Address,
    readonly browser: Browser,
    readonly page: Page,
  ) {}

  static async connect(address: Address): Promise<Application> {
    const browserURL = `http://127.0.0.1:${address.devtoolsPort}`;
    const browser = await puppeteer.connect({ browserURL, defaultViewport: null });
    // The browser may respond before its window exists.
    const window = await browser.waitForTarget((target) => target.type() === 'page', {
      timeout: LONGEST_WAIT_MS,
    });
    const page = await window.page();
    if (!page) throw new Error('The application has no window.');
    page.setDefaultTimeout(LONGEST_WAIT_MS);
    page.on('dialog', (dialog) => {
      if (dialog.type() === 'beforeunload') return;
      browserDialogs.push(dialog.message());
      void dialog.dismiss();
    });
    return new Application(address, browser, page);
  }

  /** Sets the answers of the host's next dialogs, such as file dialogs. One without an answer counts as cancelled. */
  answerDialogs(...dialogs: DialogAnswer[]): void {
    writeFileSync(this.address.standInFile, JSON.stringify({ dialogs }));
  }

  /** Clicks a button of the dialog that the page shows. Returns the dialog's text. */
  async answerQuestion(button: string): Promise<string | null> {
    const question = await this.page.waitForSelector('[role="dialog"] p');
    const text = await question?.evaluate(({ textContent }) => textContent);
    await this.page.locator(`[role="dialog"] button::-p-text(${button})`).click();
    return text ?? null;
  }

  /** Creates a workspace, completes its onboarding and shows it. */
  async startWorkspace(name = 'Journey'): Promise<void> {
    await this.page.evaluate(async (text) => {
      await window.lorewick.workspace.create({ name: text });
      await window.lorewick.workspace.markOnboardingComplete();
      await window.lorewick.analytics.setConsent(false);
    }, name);
    await this.page.reload({ waitUntil: 'load' });
  }

  /** Creates the book "Low Water" with these chapters. The page shows them only after it has been reloaded. */
  makeBook(...chapters: string[]): Promise<{ projectId: string; manuscriptId: string }> {
    return this.page.evaluate(async (titles) => {
      const { workspace, documents } = window.lorewick;
      const { snapshot } = await workspace.createFirstBook({ title: 'Low Water' });
      const book = snapshot.documents.find(({ type }) => type === 'manuscript');
      if (!book) throw new Error('The book is missing.');
      const ids = { projectId: book.projectId, manuscriptId: book.id };
      for (const title of titles) await documents.createChapter({ ...ids, title });
      return ids;
    }, chapters);
  }

  /** Reads rows from the open workspace's file. */
  async rows(sql: string): Promise<Record<string, unknown>[]> {
    const { activePath } = await this.page.evaluate(() => window.lorewick.workspace.listDirectories());
    return readDatabase(join(activePath, 'lorewick.db'), sql);
  }

  /** Ends the application whatever its window shows. */
  async end(host: HostProcess): Promise<void> {
    if (host.process.exitCode !== null) return;
    await this.browser.close().catch(() => {});
    host.process.kill(); // closing the browser ends the host, unless it has opened another one
    await host.ended;
  }

  /** Closes the window as its close button does. */
  async pressClose(): Promise<void> {
    await this.page.close({ runBeforeUnload: true });
  }
}

/** Reads a database file with the system's `sqlite3`. */
export function readDatabase(path: string, sql: string): Record<string, unknown>[] {
  const output = execFileSync('sqlite3', ['-readonly', '-json', path, sql], {
    encoding: 'utf8',
    maxBuffer: 100_000_000,
  });
  return output.trim() === '' ? [] : JSON.parse(output);
}

export const removeFolder = (folder: string): void => rmSync(folder, { recursive: true, force: true });
