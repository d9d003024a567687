import { join } from 'node:path';
import type { Browser, CDPSession, Page } from 'puppeteer-core';
import type { PageAnswer, PageQuestion, ShellSettings } from '../../../interface/bridge/shell';
import type { FindReport, ShellWindow, WindowOptions } from '../port';
import { origin, serveAssets } from './assets';
import { rememberPlacement } from './placement';
import { endBrowser } from './process';
import { PageConnection } from './requests';

let lastId = 0;

class Listeners<Arguments extends unknown[]> {
  private readonly all = new Set<(...args: Arguments) => void>();
  add = (listener: (...args: Arguments) => void): void => void this.all.add(listener);
  tell = (...args: Arguments): void => {
    for (const listener of [...this.all]) listener(...args);
  };
}

function withTimeLimit<T>(work: Promise<T>, timeoutMs: number | undefined): Promise<T> {
  if (timeoutMs === undefined) return work;
  let timer: NodeJS.Timeout;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The page did not answer.')), timeoutMs);
  });
  return Promise.race([work, limit]).finally(() => clearTimeout(timer));
}

/** The application's window: one page of a browser that has no other. */
export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  alive = true;
  /** Settled when the browser has ended and its profile is written. */
  readonly ended: Promise<void>;

  private readonly connection: PageConnection;
  private readonly closed = new Listeners<[]>();
  private readonly loaded = new Listeners<[]>();
  private readonly addresses = new Listeners<[string]>();
  private readonly found = new Listeners<[FindReport]>();
  private answer: (channel: string, args: unknown[]) => Promise<unknown> = async () => {
    throw new Error('The application is not ready.');
  };
  private decide: () => 'close' | 'hold' = () => 'close';
  /** Where the page is about to go, while it is asked whether it may. */
  private destination: string | null = null;
  private lastFind = 0;

  readonly onClosed = this.closed.add;
  readonly onFirstLoad = this.loaded.add;
  readonly onOpenWindow = this.addresses.add;
  readonly onFound = this.found.add;

  private constructor(
    private readonly browser: Browser,
    private readonly page: Page,
    private readonly cdp: CDPSession,
    frameId: string,
    private readonly profile: string,
  ) {
    lastId += 1;
    this.id = lastId;
    this.connection = new PageConnection(cdp, frameId, join(profile, 'answers'), (channel, args) =>
      this.receive(channel, args),
    );
    this.ended = new Promise((resolve) => {
      const end = () => {
        this.alive = false;
        endBrowser(browser).then(() => {
          resolve();
          this.closed.tell();
        }, resolve);
      };
      // Headless, and on macOS, the browser lives on without its window.
      page.once('close', end);
      browser.once('disconnected', end);
    });
  }

  static async open(browser: Browser, profile: string): Promise<ChromiumWindow> {
    const [page] = await browser.pages();
    if (!page) throw new Error('The browser opened no window.');
    const cdp = await page.createCDPSession();
    const { frameTree } = await cdp.send('Page.getFrameTree');
    return new ChromiumWindow(browser, page, cdp, frameTree.frame.id, profile);
  }

  /** Loads the interface; the window showed only its colour until now. */
  async load(options: WindowOptions & { developmentUrl: string | null }): Promise<void> {
    const { platform } = process;
    const settings: ShellSettings = {
      platform: platform === 'darwin' || platform === 'win32' ? platform : 'linux',
      title: options.title,
      minWidth: options.minWidth,
      minHeight: options.minHeight,
    };
    // The script would run in every frame, also in one that shows a book's HTML.
    const source = `if (top === self && location.origin === ${JSON.stringify(origin)}) {
      globalThis.__lorewickShell = ${JSON.stringify(settings)};
      ${options.bridgeScript}
    }`;
    await Promise.all([
      serveAssets(this.cdp, options),
      this.connection.open(),
      this.cdp.send('Page.enable'),
      this.cdp.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      this.cdp.send('DOM.enable'),
    ]);
    this.watchNavigation();
    this.watchNewWindows();
    // The page's process ended; its text is at most one pause of typing behind.
    this.page.on('error', () => void this.page.reload().catch(() => {}));
    await this.page.goto(`${origin}/index.html`, { waitUntil: 'load' });
    this.loaded.tell();
  }

  private watchNavigation(): void {
    this.cdp.on('Page.frameStartedNavigating', ({ url, navigationType }) => {
      if (!/same.?document/i.test(navigationType)) this.destination = url;
    });
    this.cdp.on('Page.frameRequestedNavigation', ({ url }) => {
      this.destination = url;
    });
    for (const end of ['Page.frameNavigated', 'Page.frameStoppedLoading'] as const)
      this.cdp.on(end, () => {
        this.destination = null;
      });
    // A page that nobody touched closes without asking: a gesture of our own counts as a touch.
    this.cdp.on('Page.domContentEventFired', () => {
      void this.cdp.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
    });
    this.cdp.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.answerUnload().catch(() => {});
    });
  }

  /** The page asks before it goes: it is being closed, or sent to another address or its own again. */
  private async answerUnload(): Promise<void> {
    const { destination } = this;
    this.destination = null;
    // At once, or the author sees the browser's own question; the page stands still meanwhile.
    await this.cdp.send('Page.handleJavaScriptDialog', {
      accept: destination?.startsWith(`${origin}/`) ?? false,
    });
    if (destination !== null || (await this.connection.call('__lorewickUnloadRefused', [false])) === true)
      return;
    if (this.decide() === 'close') this.close();
  }

  private watchNewWindows(): void {
    this.browser.on('targetcreated', (target) => {
      if (target.type() !== 'page' || target.opener() !== this.page.target()) return;
      this.addresses.tell(target.url());
      void target
        .page()
        .then((page) => page?.close())
        .catch(() => {});
    });
  }

  private async receive(channel: string, args: unknown[]): Promise<unknown> {
    if (channel === 'shell:open-window') return this.addresses.tell(String(args[0]));
    if (channel === 'shell:file-path')
      return (await this.connection.files('__lorewickFile', args)).at(0) ?? null;
    return this.answer(channel, args);
  }

  onRequest(answer: (channel: string, args: unknown[]) => Promise<unknown>): void {
    this.answer = answer;
  }

  onCloseRequest(decide: () => 'close' | 'hold'): void {
    this.decide = decide;
  }

  send(event: string, payload?: unknown): void {
    if (this.alive) void this.connection.send({ event, payload }).catch(() => {});
  }

  call(hook: string, args: unknown[], options?: { timeoutMs?: number }): Promise<unknown> {
    return withTimeLimit(this.connection.call(hook, args), options?.timeoutMs);
  }

  async refusesClose(): Promise<boolean> {
    return (
      (await this.call('__lorewickUnloadRefused', [true], { timeoutMs: 5000 }).catch(() => false)) === true
    );
  }

  close(): void {
    void (async () => {
      if (!this.alive) return;
      await rememberPlacement(this.cdp, this.profile).catch(() => {});
      await this.page.close();
    })().catch(() => {});
  }

  focus(): void {
    void this.page.bringToFront().catch(() => {});
  }

  find(text: string, { forward }: { forward: boolean }): number {
    this.lastFind += 1;
    const requestId = this.lastFind;
    this.connection.call('__lorewickFind', [text, forward]).then(
      (outcome) => {
        if (outcome)
          this.found.tell({
            requestId,
            finalUpdate: true,
            ...(outcome as Omit<FindReport, 'requestId' | 'finalUpdate'>),
          });
      },
      () => {},
    );
    return requestId;
  }

  stopFind(selection: 'keep' | 'clear'): void {
    void this.connection.call('__lorewickStopFind', [selection]).catch(() => {});
  }

  /** The browser's own file dialog. */
  chooseFiles(accept: string, multiple: boolean): Promise<string[]> {
    return this.connection.files('__lorewickChooseFiles', [accept, multiple]);
  }

  async ask(question: PageQuestion): Promise<PageAnswer | null> {
    return ((await this.connection.call('__lorewickAsk', [question])) as PageAnswer | undefined) ?? null;
  }
}
