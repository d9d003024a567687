// The bridge script. It runs before the page's own scripts; the host serves it once it can receive the page's requests.

import { getStoredTheme } from '../ui/theme/storedTheme';
import { installClosing } from './closing';
import { installFiles } from './files';
import { installFind } from './find';
import { installFrame } from './frame';
import { showHostDialog } from './hostDialog';
import { lorewick, receive, receiveFile } from './requests';

// The theme is set before the interface's own code loads: the first frame would otherwise always be dark.
document.documentElement.dataset.theme = getStoredTheme() ?? '';

const settings = globalThis.__lorewickShell;

Object.defineProperty(window, 'lorewick', { value: lorewick(settings.platform), enumerable: true });
globalThis.__lorewickReceive = receive;
globalThis.__lorewickReceiveFile = receiveFile;
globalThis.__lorewickLibrary = window.lorewick.documents.getInitialDocument();
globalThis.__lorewickLibrary.catch(() => {}); // whoever calls `takeFirstRequest` handles errors
globalThis.__lorewickAsk = showHostDialog;
globalThis.__lorewickIsAnswering = () => true;
installClosing();
installFiles();
installFind();
installFrame(settings);
