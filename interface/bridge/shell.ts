// What the host puts into the page before the bridge script, and the functions that it calls there.

import type { WorkspaceSnapshot } from '../../shared/records';

export interface ShellSettings {
  platform: 'darwin' | 'win32' | 'linux';
  minWidth: number;
  minHeight: number;
}

declare global {
  /** Read once by the bridge script. */
  var __lorewickShell: ShellSettings;
  /** The binding to the host: it exists in every frame, but the host listens only to this page's top frame. */
  var __lorewickRequest: (message: string) => void;
  var __lorewickReceive: (message: string) => void;
  /** The file begins with a message of so many bytes. */
  var __lorewickReceiveFile: (file: Blob, length: number) => Promise<void>;
  /** The library, asked for before the interface's own code is loaded: the host reads it meanwhile. */
  var __lorewickLibrary: Promise<WorkspaceSnapshot> | undefined;
  var __lorewickUnloadRefused: () => boolean;
  var __lorewickTakeInput: (isTaken: boolean) => void;
  var __lorewickFind: (text: string, forward: boolean) => FindOutcome;
  var __lorewickStopFind: (selection: 'keep' | 'clear') => void;
  /** Whether the host may draw a question here. */
  var __lorewickIsAnswering: () => true;
  var __lorewickAsk: (question: PageQuestion) => Promise<PageAnswer>;
  var __lorewickFile: (number: number) => File | undefined;
  var __lorewickChooseFiles: (accept: string, multiple: boolean) => Promise<File[]>;
  /** The real path of a file that was dropped on the page or chosen in it; null when it has none. */
  var lorewickFilePath: (file: File) => Promise<string | null>;
}

export interface FindOutcome {
  activeMatchOrdinal: number;
  matches: number;
  selectionArea?: { x: number; y: number; width: number; height: number };
}

/** A question of the host where the system offers no dialog of its own. */
export interface PageQuestion {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultButton: number;
  cancelButton: number;
  /** With a field for a path, filled with this text. */
  path?: string;
}

export interface PageAnswer {
  button: number;
  path: string;
}
