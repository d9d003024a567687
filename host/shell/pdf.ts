import { serveAssets } from './chromium/assets';
import type { DevtoolsSession } from './chromium/devtools';
import { withHiddenBrowser } from './chromium/process';
import type { PdfOptions } from './port';

const whenShown = `Promise.all([document.fonts.ready, ...[...document.images].map((image) =>
  image.complete || new Promise((loaded) => { image.onload = image.onerror = loaded }))]).then(() => 0)`;

async function readStream(page: DevtoolsSession, handle: string): Promise<Buffer> {
  const parts: Buffer[] = [];
  for (;;) {
    const { data, base64Encoded, eof } = await page.send('IO.read', { handle, size: 5_000_000 });
    parts.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'));
    if (eof) return Buffer.concat(parts);
  }
}

/** Prints in a hidden browser that is started for this one document. */
export function printToPdf(html: string, options: PdfOptions, noSandbox: boolean): Promise<Buffer> {
  return withHiddenBrowser(noSandbox, async (page) => {
    await serveAssets(page, { media: options.media ?? (async () => null) });
    await page.send('Page.enable');
    const { frameTree } = await page.send('Page.getFrameTree');
    // Not with a data URL: it may only have 2 MB, and a book can be longer.
    await page.send('Page.setDocumentContent', { frameId: frameTree.frame.id, html });
    await page.send('Runtime.evaluate', { expression: whenShown, awaitPromise: true });
    const { headerTemplate, footerTemplate, margins, pageSize } = options;
    const { stream } = await page.send('Page.printToPDF', {
      transferMode: 'ReturnAsStream',
      printBackground: true,
      displayHeaderFooter: headerTemplate !== undefined || footerTemplate !== undefined,
      headerTemplate: headerTemplate ?? '<span></span>',
      footerTemplate: footerTemplate ?? '<span></span>',
      preferCSSPageSize: options.preferCssPageSize ?? false,
      generateTaggedPDF: true,
      marginTop: margins?.top,
      marginRight: margins?.right,
      marginBottom: margins?.bottom,
      marginLeft: margins?.left,
      paperWidth: pageSize?.width,
      paperHeight: pageSize?.height,
    });
    return readStream(page, stream as string);
  });
}
