// Runs in the page before its own scripts. The host lets it come when it can hear the page.

import { getStoredTheme } from '../ui/theme/storedTheme';
import { installClosing } from './closing';
import { installFiles } from './files';
import { installFind } from './find';
import { installFrame } from './frame';
import { drawQuestion } from './questions';
import { lorewick, receive, receiveFile } from './requests';

// The window's first picture comes before the interface's own code, and would be dark for everybody.
document.documentElement.dataset.theme = getStoredTheme() ?? '';

const settings = globalThis.__lorewickShell;

Object.defineProperty(window, 'lorewick', { value: lorewick(settings.platform), enumerable: true });
globalThis.__lorewickReceive = receive;
globalThis.__lorewickReceiveFile = receiveFile;
globalThis.__lorewickLibrary = window.lorewick.documents.getInitialDocument();
globalThis.__lorewickLibrary.catch(() => {}); // for whoever takes it
globalThis.__lorewickAsk = drawQuestion;
globalThis.__lorewickIsAnswering = () => true;
installClosing();
installFiles();
installFind();
installFrame(settings);
