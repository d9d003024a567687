import { join } from 'node:path';
import type { PageAnswer, PageQuestion, ShellSettings } from '../../../interface/bridge/shell';
import { systemLocale } from '../folders';
import { start } from '../open';
import type { FindReport, ShellWindow, WindowOptions } from '../port';
import { origin, serveAssets } from './assets';
import type { DevtoolsSession } from './devtools';
import { maximizeAsBefore, rememberPlacement, savedScheme } from './placement';
import type { BrowserProcess, OpenedWindow } from './process';
import { PageConnection } from './requests';

type Answerer = (channel: string, args: unknown[]) => Promise<unknown>;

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

/**
 * A Mac hands web addresses to any running copy of the author's browser, ours included. Given back to the system, one
 * would return at once: the same browser shows it, with the author's own profile. A page without one is the new window
 * of an author who opened the browser itself.
 */
function openInOwnProfile(browser: string, address: string): void {
  start(browser, /^https?:/.test(address) ? [address] : []).catch(() => {});
}

/** The application's window: one page of a browser that has no other. */
export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  /** Until the page is closed, by us or by the author. */
  private hasPage = true;
  /** Settled when the browser has ended and its profile is written. */
  readonly ended: Promise<void>;
  /**
   * The browser or the page's process has ended although nobody had closed it, and with it what was typed since the
   * last save: up to ten seconds of steady typing.
   */
  isLost = false;

  private readonly connection: PageConnection;
  private readonly closed = new Listeners<[]>();
  private tellLoaded!: () => void;
  private readonly loaded = new Promise<void>((resolve) => {
    this.tellLoaded = resolve;
  });
  private readonly addresses = new Listeners<[string]>();
  private readonly found = new Listeners<[FindReport]>();
  private takeRequests!: (answer: Answerer) => void;
  private readonly answerer = new Promise<Answerer>((resolve) => {
    this.takeRequests = resolve;
  });
  private decide: () => 'close' | 'hold' = () => 'close';
  /** Where the page is about to go, while it is asked whether it may. */
  private destination: string | null = null;
  /** A form of the page wants to be finished before the page goes. */
  private isUnloadRefused = false;
  private lastFind = 0;

  readonly onClosed = this.closed.add;
  readonly onOpenWindow = this.addresses.add;
  readonly onFound = this.found.add;

  private readonly browser: BrowserProcess;
  private readonly page: DevtoolsSession;
  private readonly targetId: string;
  private readonly profile: string;

  constructor({ browser, page: { session: page, targetId }, profile }: OpenedWindow) {
    lastId += 1;
    this.id = lastId;
    [this.browser, this.page, this.targetId, this.profile] = [browser, page, targetId, profile];
    maximizeAsBefore(page, profile).catch(() => {});
    // A page's top frame has the page's own id.
    this.connection = new PageConnection(page, targetId, join(profile, 'answers'), (channel, args) =>
      this.receive(channel, args),
    );
    browser.pipe.browser.on('Target.targetDestroyed', ({ targetId: gone }) => {
      if (gone !== targetId) return;
      this.hasPage = false;
      // Headless, and on macOS, the browser lives on without its window.
      browser.end().catch(() => {});
    });
    this.ended = browser.ended.then((end) => {
      if (this.hasPage && end !== 0) {
        console.error('The browser has ended by itself:', end);
        this.isLost = true;
      }
      this.hasPage = false;
      this.closed.tell();
    });
  }

  /** A browser that ends by itself closes its pipe long before it has gone. */
  get alive(): boolean {
    return this.hasPage && !this.isLost && this.browser.pipe.isOpen;
  }

  /** Loads the interface; the window was empty until now. */
  async load(options: WindowOptions & { developmentUrl: string | null }): Promise<void> {
    const { platform } = process;
    const settings: ShellSettings = {
      platform: platform === 'darwin' || platform === 'win32' ? platform : 'linux',
      minWidth: options.minWidth,
      minHeight: options.minHeight,
    };
    const source = `globalThis.__lorewickShell = ${JSON.stringify(settings)};\n${options.bridgeScript}`;
    this.watchNavigation();
    this.watchNewWindows();
    this.browser.pipe.browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      if (targetId !== this.targetId) return;
      console.error("The page's process has ended by itself:", status, errorCode);
      this.isLost = true;
      this.browser.end().catch(() => {});
    });
    const bridge = async () => {
      await this.connect();
      return source;
    };
    const scheme = savedScheme(this.profile);
    const features = scheme ? [{ name: 'prefers-color-scheme', value: scheme }] : [];
    this.page.send('Emulation.setEmulatedMedia', { features }).catch(() => {});
    // Names are sorted as everywhere on the author's system, also where the browser's menus speak another language.
    this.page.send('Emulation.setLocaleOverride', { locale: systemLocale() }).catch(() => {}); // "C" is none
    // Together: while the library opens, this process hears the browser's answers only now and then.
    await Promise.all([
      serveAssets(this.page, { ...options, bridge }),
      this.page.send('Page.navigate', { url: `${origin}/index.html` }),
    ]);
  }

  /** Sent before our page asks for its bridge, this could reach the browser's empty first page, and go with it. */
  private async connect(): Promise<void> {
    await Promise.all([this.connection.open(), this.page.send('Page.enable'), this.page.send('DOM.enable')]);
  }

  private watchNavigation(): void {
    this.page.on('Page.loadEventFired', () => this.tellLoaded());
    this.page.on('Page.frameStartedNavigating', ({ url, navigationType, frameId }) => {
      if (frameId === this.targetId && !/same.?document/i.test(navigationType)) this.destination = url;
    });
    this.page.on('Page.frameRequestedNavigation', ({ url, frameId, disposition }) => {
      if (frameId === this.targetId && disposition === 'currentTab') this.destination = url;
    });
    for (const end of ['Page.frameNavigated', 'Page.frameStoppedLoading'] as const)
      this.page.on(end, () => {
        this.destination = null;
      });
    // A page that nobody touched closes without asking: a gesture of our own counts as a touch.
    this.page.on('Page.domContentEventFired', () => {
      void this.page.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
    });
    this.page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.answerUnload().catch(() => {});
    });
  }

  /** The page asks before it goes: it is being closed, or sent to another address or its own again. */
  private async answerUnload(): Promise<void> {
    const { destination, isUnloadRefused } = this;
    this.destination = null;
    this.isUnloadRefused = false;
    // At once, or the author sees the browser's own question; the page stands still meanwhile.
    await this.page.send('Page.handleJavaScriptDialog', {
      accept: !isUnloadRefused && destination?.startsWith(`${origin}/`) === true,
    });
    if (destination === null && !isUnloadRefused && this.decide() === 'close') this.close();
  }

  private watchNewWindows(): void {
    const { browser } = this.browser.pipe;
    browser.on('Target.targetCreated', ({ targetInfo: { type, targetId, url } }) => {
      // Not only those that the page opened: the menu of a link opens others, which name no opener.
      const isInspector = url.startsWith('devtools:');
      if ((type !== 'page' && !isInspector) || targetId === this.targetId) return;
      browser.send('Target.closeTarget', { targetId }).catch(() => {});
      if (isInspector) return;
      if (process.platform === 'darwin') openInOwnProfile(this.browser.program, url);
      else this.addresses.tell(url);
    });
  }

  private async receive(channel: string, args: unknown[]): Promise<unknown> {
    if (channel === 'shell:unload-refused') {
      this.isUnloadRefused = true;
      return;
    }
    if (channel === 'shell:open-window') return this.addresses.tell(String(args[0]));
    if (channel === 'shell:file-path')
      return (await this.connection.files('__lorewickFile', args)).at(0) ?? null;
    return (await this.answerer)(channel, args);
  }

  onRequest(answer: Answerer): void {
    this.takeRequests(answer);
  }

  onFirstLoad(listener: () => void): void {
    void this.loaded.then(listener);
  }

  /** Until the interface shows, or never will. */
  async whenSettled(): Promise<void> {
    await withTimeLimit(Promise.race([this.loaded, this.ended]), 15_000).catch(() => {});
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
    return (await this.call('__lorewickUnloadRefused', [], { timeoutMs: 5000 }).catch(() => false)) === true;
  }

  close(): void {
    this.isLost = false;
    void (async () => {
      if (!this.hasPage) return;
      this.hasPage = false;
      const { targetId } = this;
      const closing = rememberPlacement(this.page, this.profile)
        .catch(() => {})
        .then(() => this.browser.pipe.browser.send('Target.closeTarget', { targetId }));
      await withTimeLimit(closing, 5000).catch(() => {});
      await this.browser.end();
    })();
  }

  focus(): void {
    void this.page.send('Page.bringToFront').catch(() => {});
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
