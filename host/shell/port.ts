/**
 * All that the host asks of the desktop. The only implementation drives the author's own browser
 * (chromium/); the rest of the host knows this file and nothing of browser or operating system.
 */
export interface Shell {
  readonly platform: 'darwin' | 'win32' | 'linux';
  /** Built application, not a run from the source tree. */
  readonly packaged: boolean;
  defaultDataFolder(): string;
  documentsFolder(): string;
  /**
   * False when another host already works in this folder: it was asked to come forward. One of an older version is
   * asked to end first.
   */
  claimDataFolder(folder: string, version: string): Promise<boolean>;
  /** Answers before the interface is loaded. */
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  /** Live windows, the oldest first. */
  windows(): ShellWindow[];
  /** `isLost`: nobody had closed the window, its browser ended by itself. */
  onAllWindowsClosed(listener: (isLost: boolean) => void): void;
  /** Somebody asks the application to end; nothing ends by itself. The promise settles when it stays after all. */
  onQuitRequest(listener: () => Promise<void>): void;
  /** Whoever starts the application again while the window closes waits for what comes of it. */
  holdStartsWhile(isClosing: () => boolean): void;
  /** macOS: the author came back to an application without windows. */
  onActivate(listener: () => void): void;
  /**
   * Ends the browser in good order first: local storage is on disk only then. Whoever starts the application again,
   * from the moment of this call on, waits for its end. `lastWork` comes before everything else.
   */
  exit(code: number, lastWork?: () => Promise<void>): Promise<never>;
  /** An empty list when cancelled. */
  openDialog(options: OpenDialog, parent?: ShellWindow): Promise<string[]>;
  /** The path as it will be written: extension added, overwriting agreed to. Null when cancelled. */
  saveDialog(options: SaveDialog, parent?: ShellWindow): Promise<string | null>;
  /** The number of the button pressed. A question that comes while the window opens waits for it. */
  messageBox(options: MessageBox, parent?: ShellWindow): Promise<number>;
  /** Opens a file or folder with the system's program for it; "" when opened, else the error text. */
  openPath(path: string): Promise<string>;
  openExternal(url: string): Promise<void>;
  revealFile(path: string): void;
  /** Windows: starts an installer that asks nothing, waits until the application has ended, and opens it again. */
  runInstaller(path: string): Promise<void>;
  readonly secrets: Secrets;
  printToPdf(html: string, options: PdfOptions): Promise<Buffer>;
  /** The address of an update feed that stands in for the maker's, in source runs only. */
  versionFeed(): string | null;
}

export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

export interface OpenDialog {
  title: string;
  choose: 'file' | 'files' | 'folder' | 'file or folder';
  filters?: FileFilter[];
  /** The folder in which the choice starts. */
  startIn?: string;
}

export interface SaveDialog {
  title: string;
  /** Folder and proposed name. */
  defaultPath: string;
  /** The first filter's first extension is added to a name that has none of the filter's. */
  filters?: FileFilter[];
}

export interface MessageBox {
  kind: 'question' | 'warning' | 'info' | 'error';
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultButton: number;
  cancelButton: number;
}

export interface Secrets {
  available(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
}

export interface PdfOptions {
  /** Shown at the foot of every page; elements of class "pageNumber" and "totalPages" are filled in. */
  footerTemplate?: string;
  headerTemplate?: string;
  /** In inches. With `preferCssPageSize` the document's own @page rule gives the size. */
  margins?: { top: number; right: number; bottom: number; left: number };
  preferCssPageSize?: boolean;
  pageSize?: { width: number; height: number };
  /** Answers the "lorewick-media" images of the document. */
  media?: MediaSource;
}

export interface Media {
  body: Buffer;
  type: string;
}

/** Answers an address of the scheme "lorewick-media"; null for what must not or cannot be shown. */
export type MediaSource = (address: string) => Promise<Media | null>;

export interface WindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  title: string;
  /** Path of an image file. */
  icon?: string;
  interfaceFolder: string;
  /** Source text that runs in the page before its own scripts. */
  bridgeScript: string;
  media: MediaSource;
}

interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface FindReport {
  requestId: number;
  activeMatchOrdinal: number;
  matches: number;
  finalUpdate: boolean;
  selectionArea?: Rect;
}

export interface ShellWindow {
  /** Identity of the page, unique in the life of the process. */
  readonly id: number;
  readonly alive: boolean;
  /** Only requests of the interface's own top frame arrive here; those made before wait for `answer`. */
  onRequest(answer: (channel: string, args: unknown[]) => Promise<unknown>): void;
  /** Dropped when the window is gone. */
  send(event: string, payload?: unknown): void;
  /** Calls a function on the page's global object as a user gesture; undefined when there is none. */
  call(hook: string, args: unknown[], options?: { timeoutMs?: number }): Promise<unknown>;
  /** Asked each time the author closes the window: 'hold' keeps it open until `close()`. */
  onCloseRequest(decide: () => 'close' | 'hold'): void;
  /** Closes for good, without asking `onCloseRequest`. */
  close(): void;
  focus(): void;
  onClosed(listener: () => void): void;
  /** Called in any case: later than the load when it has already happened. */
  onFirstLoad(listener: () => void): void;
  /** The page wanted to open an address in a window of its own, which never happens. */
  onOpenWindow(listener: (address: string) => void): void;
  /** Searches anew each time and answers the request's number. */
  find(text: string, options: { forward: boolean }): number;
  stopFind(selection: 'keep' | 'clear'): void;
  onFound(listener: (report: FindReport) => void): void;
  /** Whether a form of the page wants to be saved or cancelled before the window closes; it tells the author itself. */
  refusesClose(): Promise<boolean>;
}
