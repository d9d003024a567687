import type { ShellWindow } from '../shell';
import { appState } from './appState';
import { handleRequest } from './channels';
import { openExternalLink } from './externalLinks';
import { createFindInViewController, findControllers } from './find';
import { offerInstallAtStart } from './linux';
import { handleCloseRequest, isClosingWindow } from './quit';
import { saveTypedText } from './saving';
import { whenWorkspaceChangesAreDone } from './workspaces';

/** Connects a window to the host: handles its requests, and keeps it open until everything is saved. */
export function serveWindow(window: ShellWindow): void {
  window.onRequest((channel, args) => handleRequest(channel, args, { window }));
  window.onCloseRequest(() => handleCloseRequest(window));
  window.onReloadRequest(async () => {
    if (!(await saveTypedText(window))) return false;
    await whenWorkspaceChangesAreDone(); // the page would show, and save again, what a restore is just replacing
    return !isClosingWindow();
  });
  window.onOpenWindow((address) => {
    openExternalLink(address, appState.shell.openExternal).catch(() => {});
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
