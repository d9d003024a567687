import { serveAssets } from './chromium/assets';
import { endBrowser, launchPrinter } from './chromium/process';
import type { PdfOptions } from './port';

/** Prints in a browser of its own, which no author sees and which lives only for this print. */
export async function printToPdf(html: string, options: PdfOptions): Promise<Buffer> {
  const browser = await launchPrinter();
  try {
    const [page] = await browser.pages();
    if (!page) throw new Error('The browser opened no page to print.');
    const cdp = await page.createCDPSession();
    await serveAssets(cdp, { media: options.media ?? (async () => null) });
    await page.setContent(html, { waitUntil: 'load' });
    await page.evaluate('document.fonts.ready.then(() => 0)');
    const { margins, pageSize, headerTemplate, footerTemplate } = options;
    const pdf = await page.pdf({
      printBackground: true,
      displayHeaderFooter: headerTemplate !== undefined || footerTemplate !== undefined,
      headerTemplate: headerTemplate ?? '<span></span>',
      footerTemplate: footerTemplate ?? '<span></span>',
      preferCSSPageSize: options.preferCssPageSize ?? false,
      landscape: options.landscape ?? false,
      ...(margins ? { margin: margins } : {}),
      ...(pageSize ?? {}),
      timeout: 0,
    });
    return Buffer.from(pdf);
  } finally {
    await endBrowser(browser);
  }
}
