import type { ShellWindow } from '../shell';
import { answerRequest } from './channels';
import { openExternalLink } from './externalLinks';
import { createFindInViewController, findControllers } from './find';
import { offerInstallAtStart } from './linux';
import { holdForSaving } from './quit';
import { session } from './session';

/** Answers what the window asks, from its first request on, and holds it until the author's text is safe. */
export function serveWindow(window: ShellWindow): void {
  window.onRequest((channel, args) => answerRequest(channel, args, { window }));
  window.onCloseRequest(() => holdForSaving(window));
  window.onOpenWindow((address) => {
    openExternalLink(address, session.shell.openExternal).catch(() => {});
  });
  const controller = createFindInViewController(window, (result) =>
    window.send('lorewick:find:result', result),
  );
  findControllers.set(window.id, controller);
  window.onClosed(() => findControllers.delete(window.id));
  window.onFirstLoad(() => {
    console.log('ready');
    offerInstallAtStart();
  });
}
