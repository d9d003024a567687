import { readFileSync } from 'node:fs';
import { extname, join, normalize } from 'node:path';
import type { Protocol } from 'puppeteer-core';
import type { MediaSource } from '../port';
import type { DevtoolsSession } from './devtools';

/** Must never change: the browser stores the author's view settings for this origin. */
export const origin = 'https://app.lorewick.invalid';

const script = 'text/javascript; charset=utf-8';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': script,
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
};

// "sandbox" without "allow-popups" also stops links and forms that would open a window of their own.
const policy = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: lorewick-media:",
  "font-src 'self' data:",
  "connect-src 'self' data: blob:",
  "frame-src 'self' blob: data:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads',
].join('; ');

interface FileResponse {
  status: number;
  type: string;
  body: Buffer;
  headers?: Record<string, string>;
}

const notFound: FileResponse = { status: 404, type: 'text/plain', body: Buffer.from('Not found') };

interface AssetOptions {
  /** Missing in the hidden window that prints: it doesn't load the interface. */
  interfaceFolder?: string;
  /** A development server that serves the interface instead of `interfaceFolder`. Its pages get our origin too. */
  developmentUrl?: string | null;
  icon?: string;
  /** The page's title, which the window shows too. */
  title?: string;
  media: MediaSource;
  /** Returns the script that connects the page to the host, as soon as the host can receive requests. */
  bridge?: () => Promise<string>;
}

const bridgePath = '/bridge.js';

async function interfaceFile(url: URL, options: AssetOptions): Promise<FileResponse> {
  if (url.pathname === bridgePath && options.bridge)
    return { status: 200, type: script, body: Buffer.from(await options.bridge()) };
  const { developmentUrl } = options;
  const file = developmentUrl ? await developedFile(url, developmentUrl) : builtFile(url, options);
  if (!file.type.startsWith('text/html')) return file;
  // The bridge script comes before the page's own scripts. Without the title, the window shows the address at first.
  const head = `<head><title>${options.title}</title><script src="${bridgePath}"></script>`;
  const page = file.body.toString().replace('<head>', head);
  return { ...file, body: Buffer.from(page) };
}

async function developedFile({ pathname, search }: URL, developmentUrl: string): Promise<FileResponse> {
  const response = await fetch(new URL(pathname + search, developmentUrl));
  const type = response.headers.get('content-type') ?? 'text/plain';
  return { status: response.status, type, body: Buffer.from(await response.arrayBuffer()) };
}

function builtFile(url: URL, options: AssetOptions): FileResponse {
  const isIcon = url.pathname === '/favicon.ico' && options.icon !== undefined;
  if (!isIcon && options.interfaceFolder === undefined) return notFound;
  const path = isIcon
    ? (options.icon as string)
    : join(options.interfaceFolder as string, normalize(decodeURIComponent(url.pathname)));
  // Synchronous, because the page waits: a host that is busy starting would handle an asynchronous read late.
  const body = readFileSync(path);
  const headers = path.endsWith('.html') ? { 'content-security-policy': policy } : undefined;
  return { status: 200, type: types[extname(path)] ?? 'application/octet-stream', body, headers };
}

async function mediaFile(address: string, media: MediaSource): Promise<FileResponse> {
  const found = await media(address);
  if (!found) return notFound;
  // SVG images may contain scripts, which must not run.
  return { status: 200, ...found, headers: { 'content-security-policy': 'sandbox' } };
}

async function handleRequest(
  cdp: DevtoolsSession,
  event: Protocol.Fetch.RequestPausedEvent,
  options: AssetOptions,
) {
  const { requestId, request } = event;
  const url = new URL(request.url);
  const isMedia = url.protocol === 'lorewick-media:';
  if (!isMedia && url.origin !== origin) {
    // With "Aborted" the page stays as it is; other reasons may replace it with an error page.
    return cdp.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }
  const found = await (isMedia ? mediaFile(request.url, options.media) : interfaceFile(url, options)).catch(
    () => notFound,
  );
  const headers = { 'content-type': found.type, 'x-content-type-options': 'nosniff', ...found.headers };
  return cdp.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: found.status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: found.body.toString('base64'),
  });
}

/** Serves everything that the page loads. No request reaches the network. */
export async function serveAssets(cdp: DevtoolsSession, options: AssetOptions): Promise<void> {
  // Responding fails if the window has been closed, but then nobody waits for the response.
  cdp.on('Fetch.requestPaused', (event) => void handleRequest(cdp, event, options).catch(() => {}));
  await cdp.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
}
