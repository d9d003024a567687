/**
 * All that the host asks of the desktop. The only implementation (chromium/) drives the author's own browser; the rest
 * of the host uses the browser only through this interface.
 */
export interface Shell {
  readonly platform: 'darwin' | 'win32' | 'linux';
  /** True in the packaged application, false when it is run from the source tree. */
  readonly packaged: boolean;
  defaultDataFolder(): string;
  documentsFolder(): string;
  /**
   * Returns false if another host already uses this folder; it shows its window then. A host of an older version is
   * asked to quit, and this waits for its end.
   */
  claimDataFolder(folder: string, version: string): Promise<boolean>;
  /** Resolves before the interface is loaded. */
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  /** The open window, or an empty list. */
  windows(): ShellWindow[];
  /** `isLost` is true if nobody had closed the window: its browser or the page's process crashed or was killed. */
  onAllWindowsClosed(listener: (isLost: boolean) => void): void;
  /** The system or a newer version asks the application to quit. `listener`'s promise settles only if it doesn't. */
  onQuitRequest(listener: () => Promise<void>): void;
  /** While `isClosing` returns true, a second start of the application waits to see whether this one ends. */
  holdStartsWhile(isClosing: () => boolean): void;
  /** The application is started again while it has no window, as it can on macOS. */
  onActivate(listener: () => void): void;
  /**
   * Runs `lastWork`, closes the browser, which then writes its local storage, and ends the process. From the beginning
   * of this call, a second start of the application waits for its end.
   */
  exit(code: number, lastWork?: () => Promise<void>): Promise<never>;
  /** Returns the chosen paths, none when cancelled. */
  openDialog(options: OpenDialog, parent?: ShellWindow): Promise<string[]>;
  /** Returns the path with its extension, null when cancelled. The author has agreed to replace an existing file. */
  saveDialog(options: SaveDialog, parent?: ShellWindow): Promise<string | null>;
  /** Returns the index of the button pressed. While the window opens, the message waits for it. */
  messageBox(options: MessageBox, parent?: ShellWindow): Promise<number>;
  /** Opens a file or folder with the system's program for it; "" when opened, else the error text. */
  openPath(path: string): Promise<string>;
  openExternal(url: string): Promise<void>;
  revealFile(path: string): void;
  /** Windows: starts an installer that asks nothing, waits until the application has ended, and opens it again. */
  runInstaller(path: string): Promise<void>;
  readonly secrets: Secrets;
  printToPdf(html: string, options: PdfOptions): Promise<Buffer>;
  /** For tests: the address of an update feed to use instead of the real one. Null in the packaged application. */
  versionFeed(): string | null;
}

export interface FileFilter {
  name: string;
  /** Without the dot, as "docx". */
  extensions: string[];
}

export interface OpenDialog {
  title: string;
  choose: 'file' | 'files' | 'folder' | 'file or folder';
  filters?: FileFilter[];
  /** The folder in which a dialog for folders starts. */
  startIn?: string;
}

export interface SaveDialog {
  title: string;
  /** The folder and the proposed file name. */
  defaultPath: string;
  /** A name with none of these extensions gets the first one. */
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
  /** In inches, as `pageSize`. With `preferCssPageSize`, the document's own @page rule replaces that size. */
  margins?: { top: number; right: number; bottom: number; left: number };
  preferCssPageSize?: boolean;
  pageSize?: { width: number; height: number };
  /** Returns the image at a "lorewick-media" address in the document. */
  media?: MediaSource;
}

export interface Media {
  body: Buffer;
  type: string;
}

/** Returns the file at a "lorewick-media" address; null if it is missing or must not be shown. */
export type MediaSource = (address: string) => Promise<Media | null>;

export interface WindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  title: string;
  /** The path of the window's icon. */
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
  /** Identifies the window: no other one since the host's start has the same ID. */
  readonly id: number;
  readonly alive: boolean;
  /** Sets the handler of the page's requests. Requests from before this call wait for it. */
  onRequest(handler: (channel: string, args: unknown[]) => Promise<unknown>): void;
  /** Sends an event to the page. It is dropped while no page is loaded. */
  send(event: string, payload?: unknown): void;
  /** Calls a function on the page's global object as a user gesture. Undefined if there is no such function or page. */
  call(hook: string, args: unknown[], options?: { timeoutMs?: number }): Promise<unknown>;
  /** Asked when the author closes the window, unless an unsaved form refuses. 'hold' keeps it open until `close()`. */
  onCloseRequest(decide: () => 'close' | 'hold'): void;
  /** Called when the author reloads the page, unless an unsaved form refuses. It is reloaded if `save` returns true. */
  onReloadRequest(save: () => Promise<boolean>): void;
  /** Closes the window without asking `onCloseRequest`. */
  close(): void;
  focus(): void;
  onClosed(listener: () => void): void;
  /** Calls `listener` when the interface has loaded, or at once if it already has. */
  onFirstLoad(listener: () => void): void;
  /** The page wants to open an address in a new window. None opens; `listener` decides what to do with the address. */
  onOpenWindow(listener: (address: string) => void): void;
  /** Starts a text search in the page and returns its number, which `onFound` reports with the results. */
  find(text: string, options: { forward: boolean }): number;
  stopFind(selection: 'keep' | 'clear'): void;
  onFound(listener: (report: FindReport) => void): void;
  /** Whether an unsaved form keeps the window open, and shows the author why. False if the page doesn't respond. */
  refusesClose(): Promise<boolean>;
}
