import { inThread } from '../database/inThread';
import { addressesIn } from './html';

/** The addresses that a reader of a Markdown page could follow. */
export async function addressesOnPage(text: string): Promise<string[]> {
  const { default: MarkdownIt } = await import('markdown-it'); // needed by few starts, and would slow all of them
  const markdown = new MarkdownIt({ html: true, linkify: false });
  // Its ordinary settings mend addresses and leave out dangerous ones, which would then never be tested.
  markdown.validateLink = () => true;
  markdown.normalizeLink = (address) => address;
  return addressesIn(markdown.render(text));
}

/** As long as three chapters. */
const LONG_PAGE = 200_000;
const LIMITS = { ms: 180_000, memoryMb: 2048 };

/** A page of several megabytes takes seconds, in which the author's text must be saved. */
export const linksOnPage = (text: string): Promise<string[]> =>
  text.length > LONG_PAGE ? inThread('pageWorker', text, addressesOnPage, LIMITS) : addressesOnPage(text);
