import { raiseNumber } from '../../../shared/text/plainText';
import { getEditorSceneBreakText } from '../../../shared/text/sceneBreaks';

export const BLOCKS =
  'address, article, aside, blockquote, caption, center, dd, details, div, dl, dt, figcaption, figure, footer, ' +
  'h1, h2, h3, h4, h5, h6, header, hr, li, main, nav, ol, p, pre, section, summary, table, td, th, ul';

export const isBlock = (node: globalThis.Node): boolean =>
  node instanceof Element && (node.matches(BLOCKS) || node.querySelector(BLOCKS) !== null);

/** Firefox begins a copied phrase with the blank before it. A parser drops it outside of `body`, and joins two words. */
export function readForeignHtml(html: string): HTMLElement {
  const whole = html.replace(/^(<meta[^>]*>)?(?= \S)/, '$&<body>');
  const { body } = new DOMParser().parseFromString(whole, 'text/html');
  convertForeignHtml(body);
  return body;
}

/**
 * Turns what Word and others write in their own way into ordinary HTML. Comes first: a browser drops styles that it
 * doesn't know when another one is changed.
 */
function convertForeignHtml(body: HTMLElement): void {
  for (const raised of body.querySelectorAll('sup, sup *, [style*="vertical-align:super"]')) {
    if (!raised.firstElementChild) raised.textContent = raiseNumber(raised.textContent ?? '');
  }
  // Word writes comments into the text: their signs, such as "[JB1]", where they stand, and their words at its end.
  const comments =
    '.msocomanchor, [style*="mso-special-character:comment"], [style*="mso-element:comment-list"]';
  for (const comment of body.querySelectorAll(comments)) comment.remove();
  // A browser ends copied paragraphs with a line break that no line follows. It only parts them from the next word.
  for (const end of body.querySelectorAll('.Apple-interchange-newline')) {
    if (end.previousElementSibling?.matches(BLOCKS)) end.previousElementSibling.append(' ');
    end.remove();
  }
  // Slack parts the paragraphs of a message by empty elements, which only their style makes visible.
  for (const gap of body.querySelectorAll('[data-stringify-type="paragraph-break"]'))
    gap.outerHTML = '<br><br>';
  partStyledLines(body);
  restoreSceneBreaks(body);
  joinDropCaps(body);
  buildWordLists(body);
}

/** A web page may show the lines of a poem one below the other only by their style. A drop cap floats beside its word. */
function partStyledLines(body: HTMLElement): void {
  const isText = (node: ChildNode | null) =>
    !!node?.textContent?.trim() && node.nodeName !== '#comment' && !isBlock(node);
  for (const line of body.querySelectorAll('[style*="display: block"]:not([style*="float: left"])')) {
    if (!isText(line)) continue;
    if (line.lastChild?.nodeName === 'BR') line.lastChild.remove();
    if (isText(line.previousSibling)) line.before(body.ownerDocument.createElement('br'));
    if (isText(line.nextSibling)) line.after(body.ownerDocument.createElement('br'));
  }
}

/** The line that Word makes of "***" or "---" is a border below the paragraph above. One that is set by hand is thinner. */
const TYPED_LINE = /border:none;\s*mso-border-bottom-alt:(?:dotted\s+\w+\s+3\.0|[\w-]+\s+\w+\s+\.75)pt/;

function restoreSceneBreaks(body: HTMLElement): void {
  for (const above of body.querySelectorAll('p[style*="mso-border-bottom-alt"]:last-child')) {
    if (!TYPED_LINE.test(above.getAttribute('style') ?? '')) continue;
    const sceneBreak = body.ownerDocument.createElement('p');
    sceneBreak.textContent = getEditorSceneBreakText('asterisk');
    above.after(sceneBreak);
  }
}

/** Word puts the first letter of a chapter, as a drop cap, into a paragraph of its own before the rest of its word. */
function joinDropCaps(body: HTMLElement): void {
  const paragraphs = [...body.querySelectorAll('p')];
  paragraphs.forEach((letter, at) => {
    const rest = paragraphs[at + 1];
    if (!rest || !letter.closest('[style*="mso-element:dropcap"]')) return;
    rest.prepend(...letter.childNodes);
    letter.remove();
  });
}

/** Matches "2.", "(b)" and "1.2", whose last number counts the items of an inner list. */
const LIST_NUMBER = /^\(?(?:\d+\.)*(?:(\d+)|[a-z]+(?=[.)]))[.)]?$/i;

/** Word writes lists as paragraphs, with the bullet or number as text. Turns them into real lists. */
function buildWordLists(body: HTMLElement): void {
  const items = [...body.querySelectorAll<HTMLElement>('p[style*="mso-list"]')];
  for (const item of items) {
    const level = Number(/mso-list:[^;:]*level(\d+)/.exec(item.getAttribute('style') ?? '')?.[1] ?? 0);
    const marker = item.querySelector('[style*="mso-list:Ignore"], [style*="mso-list: Ignore"]');
    if (!level || !marker) continue;
    const label = marker.textContent?.trim() ?? '';
    const number = LIST_NUMBER.exec(label);
    // No list could show the dash of a dialogue, or a name such as "Chapter 1". They stay in the text.
    if (!number && (label.length > 1 || (level === 1 && /[-‐–—―]/.test(label)))) {
      marker.replaceWith(`${label} `);
      continue;
    }
    marker.remove();
    const entry = body.ownerDocument.createElement('li');
    const list = listBefore(item, number ? 'ol' : 'ul', level);
    if (number?.[1] && !list.firstChild) list.setAttribute('start', number[1]);
    list.append(entry);
    entry.append(item);
  }
}

/** Returns the list of this level that ends right before `item`, or creates it. */
function listBefore(item: HTMLElement, type: 'ol' | 'ul', level: number): Element {
  let list = item.previousElementSibling;
  const isList = (element: Element | null | undefined) => !!element?.matches('ol, ul');
  if (!isList(list)) list = null;
  for (let depth = 1; list && depth < level; depth++) {
    const entry: Element | null = list.lastElementChild;
    const inner: Element | null | undefined = entry?.lastElementChild;
    if (isList(inner)) list = inner ?? null;
    else {
      const created = item.ownerDocument.createElement(type);
      entry?.append(created);
      return created;
    }
  }
  if (list?.matches(type)) return list;
  const created = item.ownerDocument.createElement(type);
  if (list && level > 1) list.after(created);
  else item.before(created);
  return created;
}
