import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, extname, resolve } from 'node:path';
import type { HostDialog, HostDialogResult } from '../../interface/bridge/shell';
import { translate } from './language';
import { showAsPage } from './messagePage';
import type { FileFilter, MessageBox, OpenDialog, SaveDialog, ShellWindow } from './port';
import { askMessage, askPath, type PathQuestion } from './systemDialogs';

/** The application's dialogs: shown on the screen, or in tests answered from a file (`StandInFile`). */
export interface Dialogs {
  open(options: OpenDialog, parent?: ShellWindow): Promise<string[]>;
  /** Returns the path as typed. `chooseSavePath` adds the extension and protects existing files. */
  savePath(options: SaveDialog, parent?: ShellWindow): Promise<string | null>;
  message(options: MessageBox, parent?: ShellWindow): Promise<number>;
}

/** A window that can show dialogs in its page. */
export interface DialogPage extends ShellWindow {
  chooseFiles(accept: string, multiple: boolean): Promise<string[]>;
  showDialog(options: HostDialog): Promise<HostDialogResult | null>;
}

const acceptOf = (filters: FileFilter[] = []) =>
  [...new Set(filters.flatMap((filter) => filter.extensions.map((extension) => `.${extension}`)))].join(',');

async function agreesToReplace(
  ask: Dialogs['message'],
  title: string,
  path: string,
  parent?: ShellWindow,
): Promise<boolean> {
  const answer = await ask(
    {
      kind: 'warning',
      title,
      message: `"${basename(path)}" ${translate('already exists. Do you want to replace it?')}`,
      buttons: [translate('Cancel'), translate('Replace')],
      defaultButton: 0,
      cancelButton: 0,
    },
    parent,
  );
  return answer === 1;
}

/** Dialogs on the screen. `pageOf` returns the window that shows messages, and dialogs that the system lacks. */
export function nativeDialogs(
  pageOf: (parent?: ShellWindow) => Promise<DialogPage | null>,
  isEnding = () => false,
): Dialogs {
  /**
   * Shows a message in the page, where it can't get lost behind the window. If there is no page, or it doesn't respond,
   * the system shows the message.
   */
  async function message(box: MessageBox, parent?: ShellWindow): Promise<number> {
    const page = await pageOf(parent);
    const isAnswering =
      (await page?.call('__lorewickIsAnswering', [], { timeoutMs: 3000 }).catch(() => false)) === true;
    // A window that closes meanwhile cancels the dialog.
    if (page && isAnswering)
      return (await page.showDialog(box).catch(() => null))?.button ?? box.cancelButton;
    // The author has just closed the application or its window, and needs no more messages.
    if (isEnding() || page?.alive === false) return box.cancelButton;
    const answer = await askMessage(box);
    if (answer !== undefined) return answer;
    const text = [box.message, box.detail].filter(Boolean).join('\n');
    console.error(text);
    await showAsPage(box.title, text);
    return box.cancelButton;
  }

  async function path(question: PathQuestion, parent?: ShellWindow): Promise<string | null> {
    const chosen = await askPath(question);
    if (chosen !== undefined) return chosen;
    const page = await pageOf(parent);
    const answer = await page?.showDialog({
      title: question.title || 'The Lorewick',
      message: translate(question.kind === 'save' ? 'Save as' : 'Folder'),
      path: question.path,
      buttons: [translate('Cancel'), translate('Choose')],
      defaultButton: 1,
      cancelButton: 0,
    });
    if (answer?.button !== 1 || answer.path.trim() === '') return null;
    const typed = resolve(answer.path.trim());
    // Asks before a file is replaced, as the system's dialogs do by themselves.
    const isFree = question.kind !== 'save' || !existsSync(typed);
    return isFree || (await agreesToReplace(message, question.title, typed, parent))
      ? typed
      : path(question, parent);
  }

  async function open(options: OpenDialog, parent?: ShellWindow): Promise<string[]> {
    let choose = options.choose;
    if (choose === 'file or folder') {
      const answer = await message(
        {
          kind: 'question',
          title: options.title,
          message: translate('What do you want to choose?'),
          buttons: [translate('Backup folder'), translate('Database file'), translate('Cancel')],
          defaultButton: 0,
          cancelButton: 2,
        },
        parent,
      );
      if (answer === 2) return [];
      choose = answer === 0 ? 'folder' : 'file';
    }
    if (choose === 'folder') {
      const start = options.startIn ?? homedir();
      const chosen = await path({ kind: 'folder', title: options.title, path: start, filters: [] }, parent);
      return chosen === null ? [] : [chosen];
    }
    const page = await pageOf(parent);
    return (await page?.chooseFiles(acceptOf(options.filters), choose === 'files')) ?? [];
  }

  return {
    open,
    message,
    savePath: ({ title, defaultPath, filters }, parent) =>
      path({ kind: 'save', title, path: defaultPath, filters: filters ?? [] }, parent),
  };
}

function withExtension(path: string, filters: FileFilter[] = []): string {
  const allowed = filters.flatMap((filter) => filter.extensions);
  const hasOne = allowed.includes(extname(path).slice(1).toLowerCase());
  return allowed.length === 0 || hasOne ? path : `${path}.${allowed[0]}`;
}

/** "Novel" becomes "Novel.docx", and a "Novel.docx" that exists is replaced only when the author agrees. */
export async function chooseSavePath(
  dialogs: Dialogs,
  options: SaveDialog,
  parent?: ShellWindow,
): Promise<string | null> {
  for (;;) {
    const typed = await dialogs.savePath(options, parent);
    if (typed === null) return null;
    const path = withExtension(typed, options.filters);
    // The dialog has already asked whether to replace the file at the path as typed.
    if (path === typed || !existsSync(path)) return path;
    if (await agreesToReplace(dialogs.message, options.title, path, parent)) return path;
  }
}
