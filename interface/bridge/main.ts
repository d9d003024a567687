// Runs in the page before its own scripts, and only in the top frame of the interface: the host sees to that.
import { installClosing } from './closing';
import { installFiles } from './files';
import { installFind } from './find';
import { installFrame } from './frame';
import { drawQuestion } from './questions';
import { lorewick, receive } from './requests';

const settings = globalThis.__lorewickShell;

Object.defineProperty(window, 'lorewick', { value: lorewick(settings.platform), enumerable: true });
globalThis.__lorewickReceive = receive;
globalThis.__lorewickAsk = drawQuestion;
globalThis.__lorewickIsAnswering = () => true;
installClosing();
installFiles();
installFind();
installFrame(settings);
// The window's title is the page's.
addEventListener('DOMContentLoaded', () => {
  document.title = settings.title;
});
