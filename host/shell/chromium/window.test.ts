/*
 * Tests the start of the browser and the window class against a small Node script in place of a
 * real browser. The script is written as an executable into a new temporary folder for each test,
 * and that folder is also the data folder. Environment variables and files there decide how the
 * script behaves. The placement test at the end looks only at the commands sent to a mocked
 * session.
 */
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refuseToRemove } from '../../database/file/testDisk';
import type { DevtoolsSession } from './devtools';
import { bringOntoScreen } from './placement';
import { launchWindow, withHiddenBrowser } from './process';
import { ChromiumWindow } from './window';

/**
 * A fake browser. The variables REFUSES and ENDS_SLOWLY make it fail, and a file NEW_VERSION its next start. The file
 * CLOSED lists the pages it closed.
 */
const standIn = `#!/usr/bin/env node
const { appendFileSync, closeSync, createReadStream, existsSync, rmSync, writeSync } = require('node:fs');
const { NEW_VERSION = '' } = process.env;
if (existsSync(NEW_VERSION)) {
  rmSync(NEW_VERSION);
  process.exit();
}
const tell = (message) => writeSync(4, JSON.stringify(message) + '\\0');
const open = (targetId, type, url) =>
  tell({ method: 'Target.targetCreated', params: { targetInfo: { targetId, type, url } } });
const answers = {
  'Target.setDiscoverTargets': () => void setTimeout(open, 200, 'ours', 'page', 'data:,'),
  'Target.attachToTarget': () => {
    if (process.env.REFUSES) throw new Error('Not allowed');
    if (process.env.ENDS_SLOWLY) {
      closeSync(4);
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 4000);
      process.exit();
    }
    return { sessionId: 'session' };
  },
  'Page.navigate': () => {
    open('tools', 'other', 'devtools://devtools/bundled/devtools_app.html');
    open('search', 'page', 'https://example.org/?q=harbour');
  },
  'Target.closeTarget': ({ targetId }) => appendFileSync(process.env.CLOSED, targetId + ' '),
  'Browser.close': () => process.exit(),
};
let text = '';
createReadStream('', { fd: 3 }).on('data', (chunk) => {
  const messages = (text + chunk).split('\\0');
  text = messages.pop();
  for (const { id, method, params, sessionId } of messages.map(JSON.parse))
    try {
      tell({ id, sessionId, result: answers[method]?.(params) ?? {} });
    } catch ({ message }) {
      tell({ id, sessionId, error: { message } });
    }
});
`;

let dataFolder: string;
beforeEach(() => {
  dataFolder = mkdtempSync(join(tmpdir(), 'window-'));
  const program = join(dataFolder, 'chromium');
  writeFileSync(program, standIn, { mode: 0o755 });
  vi.stubEnv('LOREWICK_BROWSER', program);
  vi.stubEnv('CLOSED', join(dataFolder, 'closed'));
});
afterEach(() => {
  rmSync(dataFolder, { recursive: true });
  vi.unstubAllEnvs();
});

const options = { title: '', width: 1440, height: 940, minWidth: 0, minHeight: 0 };
const launch = () =>
  launchWindow({ ...options, dataFolder, headless: true, devtoolsPort: null, noSandbox: true });

// The script answers `Target.attachToTarget` with an error while its pipe stays open.
test('a browser that lets nobody reach its page ends the start with the reason', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubEnv('REFUSES', '1');
  await expect(launch()).rejects.toThrow('administrator');
});

// The script closes its end of the pipe without answering, then blocks for four seconds before it
// exits. The missing answer must count as an ended browser, not as a refusal.
test('a browser that ends slowly, because its window was closed at once, is not taken for a forbidden one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubEnv('ENDS_SLOWLY', '1');
  await expect(launch()).rejects.toThrow('ended before');
});

test('a browser that cannot start leaves the window to the next one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubEnv('LOREWICK_BROWSER', '');
  // Keeps browsers in the machine's own PATH out of the search. The script's first line looks up
  // node in PATH too, hence the link below.
  vi.stubEnv('PATH', dataFolder);
  symlinkSync(process.execPath, join(dataFolder, 'node'));
  // Fails at once, so the launch has to go on to `chromium` in the same folder.
  writeFileSync(join(dataFolder, 'google-chrome'), '#!/bin/sh\nexit 1', { mode: 0o755 });
  const { browser } = await launch();
  expect(browser.program).toBe(join(dataFolder, 'chromium'));
  await browser.end();
});

test('a browser that only puts its new version in place, as on Windows, is started again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const newVersion = join(dataFolder, 'new_chrome.exe');
  // The first start finds this file, deletes it and exits with code 0. The second finds it gone
  // and answers normally, so the launch succeeds only if the program is started again.
  writeFileSync(newVersion, '');
  vi.stubEnv('NEW_VERSION', newVersion);
  const { browser } = await launch();
  await browser.end();
});

test('a book is printed although Windows does not yet let go of the files of the hidden browser', async () => {
  const { browser } = await launch();
  vi.stubEnv('TMPDIR', dataFolder);
  refuseToRemove(/lorewick-print-/);
  expect(await withHiddenBrowser(true, async () => 'printed')).toBe('printed');
  await browser.end();
});

test('developer tools close at once; a search leaves for the browser of the author', async () => {
  const opened = await launch();
  const window = new ChromiumWindow(opened);
  const addresses: string[] = [];
  // Listens before `load`, because the script reports both new pages while it handles
  // `Page.navigate`, and addresses aren't kept for later listeners.
  window.onOpenWindow((address) => addresses.push(address));
  const media = async () => null;
  await window.load({ ...options, interfaceFolder: '', bridgeScript: '', media, developmentUrl: null });
  // The window doesn't wait for the pages to close, so the file may not exist yet and is polled.
  await expect.poll(() => readFileSync(join(dataFolder, 'closed'), 'utf8')).toBe('tools search ');
  expect(addresses).toEqual(['https://example.org/?q=harbour']);
  await opened.browser.end();
});

// The usable screen starts at 0, 25 and measures 1600 by 875. A left edge at 2000 lies beyond it,
// and a window 940 high at -1000 ends at -60, so both move to the corner and shrink to a height of
// 875. From -900, a width of 1440 still reaches 540, so that window stays.
test.each([
  [
    'on a screen that was unplugged',
    { left: 2000, top: 100 },
    { left: 0, top: 25, width: 1440, height: 875 },
  ],
  ['above the screen', { left: 100, top: -1000 }, { left: 0, top: 25, width: 1440, height: 875 }],
  ['partly beside the screen', { left: -900, top: 30 }, undefined],
])('a window %s can be reached', async (_, position, moved) => {
  const bounds = { ...position, width: 1440, height: 940, windowState: 'normal' };
  const send = vi.fn(async (method: string, _params?: { bounds: object }) =>
    method === 'Runtime.evaluate' ? { result: { value: [0, 25, 1600, 875] } } : { windowId: 1, bounds },
  );
  await bringOntoScreen({ send } as unknown as DevtoolsSession);
  const move = send.mock.calls.find(([method]) => method === 'Browser.setWindowBounds');
  // Undefined if no command to move the window was sent, as the third case expects.
  expect(move?.[1]?.bounds).toEqual(moved);
});
