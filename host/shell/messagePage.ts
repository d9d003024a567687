import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { openWithSystem } from './open';

const asMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

const patienceMs = 20_000;

/**
 * Shows a text in the author's default browser, when there is no other way. A local server sends it, because many
 * browsers can't read files from every folder. Resolves when the page is shown, or after 20 seconds.
 */
export async function showAsPage(title: string, text: string): Promise<void> {
  const paragraphs = text.split('\n').filter(Boolean);
  const html = `<!doctype html><meta charset="utf-8"><title>${asMarkup(title)}</title>
<body style="font: 18px/1.5 system-ui, sans-serif; max-width: 36em; margin: 15vh auto; padding: 0 1em">
<h1>${asMarkup(title)}</h1>${paragraphs.map((paragraph) => `<p>${asMarkup(paragraph)}</p>`).join('')}`;
  const server = createServer();
  const isShown = new Promise<void>((resolve) => {
    server.on('request', (_, response) => {
      response.setHeader('content-type', 'text/html; charset=utf-8');
      response.setHeader('connection', 'close');
      response.end(html, resolve);
    });
    setTimeout(resolve, patienceMs);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await openWithSystem(`http://127.0.0.1:${port}/`).then(
    () => isShown,
    () => {},
  );
  server.close();
}
