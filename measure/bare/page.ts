import puppeteer, { type Page } from 'puppeteer-core';
import { findBrowser } from '../../host/shell/chromium/findBrowser';

/** An empty page to compare with, in a browser of its own: the application closes every window beside its own. */
export async function onBarePage<Result>(work: (page: Page) => Promise<Result>): Promise<Result> {
  const browser = await puppeteer.launch({
    executablePath: findBrowser() ?? '',
    args: ['--no-sandbox', '--enable-gpu-rasterization'],
    defaultViewport: { width: 1440, height: 900 },
  });
  try {
    return await work(await browser.newPage());
  } finally {
    await browser.close();
  }
}
