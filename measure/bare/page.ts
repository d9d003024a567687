import puppeteer, { type Page } from 'puppeteer-core';
import { findBrowser } from '../../host/shell/chromium/findBrowser';

/** Runs a task on an empty page, for comparison. It needs another browser: the application closes all other pages. */
export async function onBarePage<Result>(task: (page: Page) => Promise<Result>): Promise<Result> {
  const browser = await puppeteer.launch({
    executablePath: findBrowser() ?? '',
    args: ['--no-sandbox', '--enable-gpu-rasterization'],
    defaultViewport: { width: 1440, height: 900 },
  });
  try {
    return await task(await browser.newPage());
  } finally {
    await browser.close();
  }
}
