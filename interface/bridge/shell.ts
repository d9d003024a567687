// The page's globals for its connection with the host.

import type { WorkspaceSnapshot } from '../../shared/records';

export interface ShellSettings {
  platform: 'darwin' | 'win32' | 'linux';
  minWidth: number;
  minHeight: number;
}

declare global {
  /** The platform and the window's minimum size. The host sets it right before the bridge script runs. */
  var __lorewickShell: ShellSettings;
  /** The binding to the host: it exists in every frame, but the host listens only to this page's top frame. */
  var __lorewickRequest: (message: string) => void;
  var __lorewickReceive: (message: string) => void;
  /** The first `length` bytes are the message, the rest the texts of its documents. */
  var __lorewickReceiveFile: (file: Blob, length: number) => Promise<void>;
  /** The first request for the library, sent before the interface's code loads: the host reads it meanwhile. */
  var __lorewickLibrary: Promise<WorkspaceSnapshot> | undefined;
  var __lorewickUnloadRefused: () => boolean;
  var __lorewickTakeInput: (isEnabled: boolean) => void;
  var __lorewickFind: (text: string, forward: boolean) => FindOutcome;
  var __lorewickStopFind: (selection: 'keep' | 'clear') => void;
  /** Called before the host shows a dialog in the page, to see whether the page still responds. */
  var __lorewickIsAnswering: () => true;
  var __lorewickAsk: (options: HostDialog) => Promise<HostDialogResult>;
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

/** A dialog of the host, drawn in the page. */
export interface HostDialog {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultButton: number;
  cancelButton: number;
  /** If set, the dialog has a field for a path, with this as its first value. */
  path?: string;
}

export interface HostDialogResult {
  button: number;
  path: string;
}
