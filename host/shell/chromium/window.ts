import { join } from 'node:path';
import type { HostDialog, HostDialogResult, ShellSettings } from '../../../interface/bridge/shell';
import { systemLocale } from '../folders';
import { start } from '../open';
import type { FindReport, ShellWindow, WindowOptions } from '../port';
import { origin, serveAssets } from './assets';
import type { DevtoolsSession } from './devtools';
import { bringOntoScreen, maximizeAsBefore, rememberPlacement, savedScheme } from './placement';
import type { BrowserProcess, OpenedWindow } from './process';
import { PageConnection, type RequestHandler } from './requests';

let lastId = 0;

class Listeners<Arguments extends unknown[]> {
  private readonly all = new Set<(...args: Arguments) => void>();
  add = (listener: (...args: Arguments) => void): void => void this.all.add(listener);
  emit = (...args: Arguments): void => {
    for (const listener of [...this.all]) listener(...args);
  };
}

function withTimeLimit<T>(task: Promise<T>, timeoutMs: number | undefined): Promise<T> {
  if (timeoutMs === undefined) return task;
  let timer: NodeJS.Timeout;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The page did not answer.')), timeoutMs);
  });
  return Promise.race([task, limit]).finally(() => clearTimeout(timer));
}

/**
 * Opens a page in the author's browser, outside of the application. Our window is a copy of that browser, and macOS may
 * send it the links that the author opens elsewhere. The system would send them back here, so this starts the browser
 * program itself. Without a web address, the author has only opened the browser, and gets a new window of it.
 */
function openInOwnProfile(browser: string, address: string): void {
  start(browser, /^https?:/.test(address) ? [address] : []).catch(() => {});
}

/** The application's window: the only page of its browser. */
export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  /** False once the page has been closed or the browser has ended. */
  private hasPage = true;
  /** Resolves when the browser has ended and written its profile. */
  readonly ended: Promise<void>;
  /** The browser or the page's process has crashed or was killed. Text typed since the last autosave is lost. */
  isLost = false;

  private readonly connection: PageConnection;
  private readonly closed = new Listeners<[]>();
  private resolveLoaded!: () => void;
  private readonly loaded = new Promise<void>((resolve) => {
    this.resolveLoaded = resolve;
  });
  private readonly addresses = new Listeners<[string]>();
  private readonly found = new Listeners<[FindReport]>();
  private setRequestHandler!: (handler: RequestHandler) => void;
  private readonly requestHandler = new Promise<RequestHandler>((resolve) => {
    this.setRequestHandler = resolve;
  });
  private decide: () => 'close' | 'hold' = () => 'close';
  private saveBeforeReload = async () => true;
  /** The page's text is saved, and the reload that the host has sent may go on. */
  private mayReload = false;
  /** The address to which the page is about to navigate. Without one, its `beforeunload` dialog means closing. */
  private destination: string | null = null;
  /** An unsaved form keeps the page from being closed or reloaded. */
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
    this.loaded.then(() => bringOntoScreen(page)).catch(() => {});
    // Passes the page's ID as the ID of its top frame: they are the same.
    this.connection = new PageConnection(page, targetId, join(profile, 'answers'), (channel, args) =>
      this.receive(channel, args),
    );
    browser.pipe.browser.on('Target.targetDestroyed', ({ targetId: gone }) => {
      if (gone !== targetId) return;
      this.hasPage = false;
      // Headless browsers, and all on macOS, don't end by themselves when their last window closes.
      browser.end().catch(() => {});
    });
    this.ended = browser.ended.then((end) => {
      if (this.hasPage && end !== 0) {
        console.error('The browser has ended by itself:', end);
        this.isLost = true;
      }
      this.hasPage = false;
      this.closed.emit();
    });
  }

  /** Also checks the pipe: a browser that crashes closes it long before its process has ended. */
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
    // Names are sorted by the system's locale, even if the browser's menus have another language.
    this.page.send('Emulation.setLocaleOverride', { locale: systemLocale() }).catch(() => {}); // fails for locale "C"
    // In parallel: while the library opens, this process is busy and handles the browser's responses late.
    await Promise.all([
      serveAssets(this.page, { ...options, bridge }),
      this.page.send('Page.navigate', { url: `${origin}/index.html` }),
    ]);
  }

  /**
   * Prepares the page for requests and events. Called when it loads the script that connects it to the host: earlier,
   * the commands could reach the browser's empty first page, and would be lost with it.
   */
  private async connect(): Promise<void> {
    await Promise.all([this.connection.open(), this.page.send('Page.enable'), this.page.send('DOM.enable')]);
  }

  private watchNavigation(): void {
    this.page.on('Page.loadEventFired', () => {
      this.resolveLoaded();
      this.mayReload = false;
    });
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
    // Browsers skip `beforeunload` in pages without user interaction, so each page gets a simulated one.
    this.page.on('Page.domContentEventFired', () => {
      void this.page.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
    });
    this.page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.handleUnloadDialog().catch(() => {});
    });
  }

  /** Handles the page's `beforeunload` dialog: the page is being closed, reloaded or sent to another address. */
  private async handleUnloadDialog(): Promise<void> {
    const { destination, isUnloadRefused, mayReload } = this;
    this.destination = null;
    this.isUnloadRefused = false;
    this.mayReload = false;
    const isReload = destination?.startsWith(`${origin}/`) === true;
    const accept = isReload && mayReload && !isUnloadRefused;
    // Answers the dialog first of all, before the browser shows it. The page is blocked until then.
    await this.page.send('Page.handleJavaScriptDialog', { accept });
    if (accept || isUnloadRefused) return;
    if (isReload) await this.reloadOnceSaved();
    else if (destination === null && this.decide() === 'close') this.close();
  }

  /** The new page gets what is on the disk: a text that isn't there yet would be lost with the old page. */
  private async reloadOnceSaved(): Promise<void> {
    if (!(await this.saveBeforeReload())) return;
    this.mayReload = true;
    await this.page.send('Page.reload');
  }

  private watchNewWindows(): void {
    const { browser } = this.browser.pipe;
    browser.on('Target.targetCreated', ({ targetInfo: { type, targetId, url } }) => {
      // Closes every page but ours, also those that have no opener: the context menu of a link opens such pages.
      const isInspector = url.startsWith('devtools:');
      if ((type !== 'page' && !isInspector) || targetId === this.targetId) return;
      browser.send('Target.closeTarget', { targetId }).catch(() => {});
      if (isInspector) return;
      if (process.platform === 'darwin') openInOwnProfile(this.browser.program, url);
      else this.addresses.emit(url);
    });
  }

  private async receive(channel: string, args: unknown[]): Promise<unknown> {
    if (channel === 'shell:unload-refused') {
      this.isUnloadRefused = true;
      return;
    }
    if (channel === 'shell:open-window') return this.addresses.emit(String(args[0]));
    if (channel === 'shell:file-path')
      return (await this.connection.files('__lorewickFile', args)).at(0) ?? null;
    return (await this.requestHandler)(channel, args);
  }

  onRequest(handler: RequestHandler): void {
    this.setRequestHandler(handler);
  }

  onFirstLoad(listener: () => void): void {
    void this.loaded.then(listener);
  }

  /** Resolves when the interface has loaded, when the browser has ended, or after 15 seconds. */
  async whenReady(): Promise<void> {
    await withTimeLimit(Promise.race([this.loaded, this.ended]), 15_000).catch(() => {});
  }

  onCloseRequest(decide: () => 'close' | 'hold'): void {
    this.decide = decide;
  }

  onReloadRequest(save: () => Promise<boolean>): void {
    this.saveBeforeReload = save;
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
    this.isLost = false; // a window that is being closed isn't replaced after a crash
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
          this.found.emit({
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

  /** Opens the browser's file dialog. */
  chooseFiles(accept: string, multiple: boolean): Promise<string[]> {
    return this.connection.files('__lorewickChooseFiles', [accept, multiple]);
  }

  async showDialog(options: HostDialog): Promise<HostDialogResult | null> {
    return ((await this.connection.call('__lorewickAsk', [options])) as HostDialogResult | undefined) ?? null;
  }
}
