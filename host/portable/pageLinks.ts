import { inThread } from '../database/inThread';
import { addressesIn } from './html';

/** The addresses of all links and pictures on a Markdown page. */
export async function addressesOnPage(text: string): Promise<string[]> {
  const { default: MarkdownIt } = await import('markdown-it'); // loaded only here, since it would slow down every start
  const markdown = new MarkdownIt({ html: true, linkify: false });
  // By default, markdown-it corrects addresses and leaves out dangerous ones, which would then not be checked.
  markdown.validateLink = () => true;
  markdown.normalizeLink = (address) => address;
  return addressesIn(markdown.render(text));
}

/** Pages with more characters are read in a worker thread. */
const LONG_PAGE = 200_000;
const LIMITS = { ms: 180_000, memoryMb: 2048 };

/** As `addressesOnPage`, but without blocking the host, which a page of several megabytes would do for seconds. */
export const linksOnPage = (text: string): Promise<string[]> =>
  text.length > LONG_PAGE ? inThread('pageWorker', text, addressesOnPage, LIMITS) : addressesOnPage(text);
