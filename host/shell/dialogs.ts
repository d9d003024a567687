import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, extname, resolve } from 'node:path';
import type { PageAnswer, PageQuestion } from '../../interface/bridge/shell';
import { say } from './language';
import { showAsPage } from './messagePage';
import type { FileFilter, MessageBox, OpenDialog, SaveDialog, ShellWindow } from './port';
import { askMessage, askPath, type PathQuestion } from './systemDialogs';

/** How a question reaches the author: on the screen, or in a test through the stand-in file. */
export interface Dialogs {
  open(options: OpenDialog, parent?: ShellWindow): Promise<string[]>;
  /** The path as typed: extension and overwriting are settled by `saveDialog`. */
  savePath(options: SaveDialog, parent?: ShellWindow): Promise<string | null>;
  message(options: MessageBox, parent?: ShellWindow): Promise<number>;
}

/** What the shell's window offers for dialogs. */
export interface DialogPage extends ShellWindow {
  chooseFiles(accept: string, multiple: boolean): Promise<string[]>;
  ask(question: PageQuestion): Promise<PageAnswer | null>;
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
      message: `"${basename(path)}" ${say('already exists. Do you want to replace it?')}`,
      buttons: [say('Cancel'), say('Replace')],
      defaultButton: 0,
      cancelButton: 0,
    },
    parent,
  );
  return answer === 1;
}

/** Real dialogs. `pageOf` answers the window that shows what the system has no helper for. */
export function nativeDialogs(
  pageOf: (parent?: ShellWindow) => Promise<DialogPage | null>,
  isEnding = () => false,
): Dialogs {
  /**
   * Drawn over the page, where it cannot be lost behind the window; by the system when there is no page or it has
   * stopped answering.
   */
  async function message(box: MessageBox, parent?: ShellWindow): Promise<number> {
    const page = await pageOf(parent);
    const isAnswering =
      (await page?.call('__lorewickIsAnswering', [], { timeoutMs: 3000 }).catch(() => false)) === true;
    // A window that is closed over the question cancels it.
    if (page && isAnswering) return (await page.ask(box).catch(() => null))?.button ?? box.cancelButton;
    // The author has closed the application, or its window a moment ago, and is done with it.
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
    const answer = await page?.ask({
      title: question.title || 'The Lorewick',
      message: say(question.kind === 'save' ? 'Save as' : 'Folder'),
      path: question.path,
      buttons: [say('Cancel'), say('Choose')],
      defaultButton: 1,
      cancelButton: 0,
    });
    if (answer?.button !== 1 || answer.path.trim() === '') return null;
    const typed = resolve(answer.path.trim());
    // The system's dialogs ask this by themselves.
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
          message: say('What do you want to choose?'),
          buttons: [say('Backup folder'), say('Database file'), say('Cancel')],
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
    // The dialog itself asked about the name as typed.
    if (path === typed || !existsSync(path)) return path;
    if (await agreesToReplace(dialogs.message, options.title, path, parent)) return path;
  }
}
