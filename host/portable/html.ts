import { posix } from 'node:path';
import { defaultTreeAdapter, parseFragment, serialize, type DefaultTreeAdapterTypes as Tree } from 'parse5';
import { isLinkEntityType } from '../../shared/records';
import { normalizeEditorLinkHref } from '../../shared/text/links';
import { htmlToMarkdown } from '../export/markdown/blocks';
import { encodePortableComponent, fail, isFilled, safePath } from './format';

type Element = Tree.Element;
type Parent = Tree.ParentNode;

const ELEMENTS = new Set(
  (
    'p h1 h2 h3 h4 h5 h6 strong b em i u s del strike sub sup a span mark br hr ul ol li blockquote pre code div ' +
    'figure figcaption img table thead tbody tr th td'
  ).split(' '),
);

const ATTRIBUTES = new Set(
  (
    'class style href src alt title target rel start width height colspan rowspan data-entity-mention ' +
    'data-entity-type data-entity-id data-label data-document-type data-reference-mention data-project-id ' +
    'data-manuscript-id data-comment-id data-author-image data-media-id data-file-path data-align data-wrap ' +
    'data-width-percent data-node-align data-node-wrap data-full-page-image data-print-extent ' +
    'data-vertical-align data-editor-text-color data-editor-highlight data-drop-cap data-page-break ' +
    'data-separator data-scene-break data-scene-break-style'
  ).split(' '),
);

/** Attributes from older versions of the editor: the colour of highlighted text, and the numbering of pasted lists. */
const OLD_ATTRIBUTES: Readonly<Record<string, string>> = { mark: 'data-color', ol: 'type' };

/** Attributes that the editor writes twice, under both of these names. Only the second one is kept. */
const ALIASES: Readonly<Record<string, string>> = {
  entitytype: 'data-entity-type',
  entityid: 'data-entity-id',
  label: 'data-label',
  documenttype: 'data-document-type',
  commentid: 'data-comment-id',
};
const MENTION_ROLE: Readonly<Record<string, string>> = { role: 'button', tabindex: '0' };

const SCHEME = /^[a-z][a-z\d+.-]*:/i;
const WEB = /^(?:https?|mailto):/i;

const attributeOf = (element: Element, name: string): string | undefined =>
  element.attrs.find((attribute) => attribute.name === name)?.value;

const isMention = (element: Element): boolean =>
  element.tagName === 'span' &&
  ['data-entity-mention', 'data-reference-mention'].some((name) => attributeOf(element, name) === 'true');

/** Yields all elements in the order of the text. A loop over them may replace the children of the current one. */
function* elementsIn(parent: Parent): Generator<Element> {
  const waiting: Tree.ChildNode[] = [...parent.childNodes].reverse();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!('tagName' in node)) continue;
    yield node;
    for (let i = node.childNodes.length - 1; i >= 0; i--) waiting.push(node.childNodes[i] as Tree.ChildNode);
  }
}

/** How deep elements may be nested in a text. Chromium has the same limit. */
const DEEPEST = 512;

function parseShallow(html: string): Tree.DocumentFragment {
  const levels = new WeakMap<Tree.Node, number>();
  const treeAdapter: typeof defaultTreeAdapter = {
    ...defaultTreeAdapter,
    appendChild(parent, child) {
      const level = (levels.get(parent) ?? 0) + 1;
      if (level > DEEPEST) fail();
      levels.set(child, level);
      defaultTreeAdapter.appendChild(parent, child);
    },
  };
  return parseFragment(html, { treeAdapter });
}

/** Parses a text. Fails if it has scripts, or any element or attribute that isn't known to be harmless. */
function readHarmless(html: string): Tree.DocumentFragment {
  const fragment = parseShallow(html);
  for (const element of elementsIn(fragment)) requireHarmless(element);
  return fragment;
}

const REFERENCES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': '\u00a0',
};
const withoutReferences = (html: string): string =>
  html.replace(/&(?:amp|lt|gt|quot|#39|nbsp);/g, (reference) => REFERENCES[reference] ?? reference);

/** Serializes a tree. Returns `original` instead if the two differ only in how characters are escaped. */
function toHtml(fragment: Tree.DocumentFragment, original: string): string {
  for (const element of elementsIn(fragment)) keepFirstLine(element);
  const html = serialize(fragment);
  return withoutReferences(html) === withoutReferences(original) ? original : html;
}

/** Checks a text as `readHarmless` does, and replaces each attribute's value by what `change` returns. */
export function transformHtml(
  html: string,
  change: (name: string, value: string, element: Element) => string,
): string {
  const fragment = readHarmless(html);
  for (const element of elementsIn(fragment))
    for (const attribute of element.attrs) attribute.value = change(attribute.name, attribute.value, element);
  return toHtml(fragment, html);
}

function requireHarmless(element: Element): void {
  if (!ELEMENTS.has(element.tagName))
    fail('Unsupported active formatting was found. Use a native backup for this workspace.');
  const mention = isMention(element);
  const isTarget =
    isLinkEntityType(attributeOf(element, 'data-entity-type')) &&
    isFilled(attributeOf(element, 'data-entity-id'));
  if (mention && !isTarget) fail();
  element.attrs = element.attrs.filter(
    // Older versions stored imported Word documents with the ids of bookmarks and notes. The editor drops these.
    ({ name, value }) => name !== 'id' && !isRepeated(element, mention, name, value),
  );
  for (const attribute of element.attrs) {
    // Browsers skip line ends and tabs in an address, which links from web pages and mails may have.
    if (attribute.name === 'href') attribute.value = attribute.value.replace(/[\t\r\n]/g, '');
    const { name, value } = attribute;
    const isKnown = ATTRIBUTES.has(name) || OLD_ATTRIBUTES[element.tagName] === name;
    if (!isKnown || (name === 'style' && !isPlainStyle(value)) || (name === 'href' && !isPlainLink(value)))
      fail();
  }
}

function isRepeated(element: Element, mention: boolean, name: string, value: string): boolean {
  if (MENTION_ROLE[name] !== undefined) return mention && value === MENTION_ROLE[name] ? true : fail();
  const original = ALIASES[name];
  if (!original) return false;
  const isTheirs = name === 'commentid' ? element.tagName === 'span' : mention;
  return isTheirs && attributeOf(element, original) === value ? true : fail();
}

const DECLARATION =
  /^\s*(?:text-align|color|background-color|(?:min-|max-)?(?:width|height)|float|margin(?:-[a-z]+)?)\s*:[a-z\d#(),.%\-\s]+$/i;

const isPlainStyle = (style: string): boolean =>
  style.split(';').every((declaration) => !declaration.trim() || DECLARATION.test(declaration));

const isPlainLink = (href: string): boolean => {
  const address = href.trim();
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters can hide a scheme: browsers skip them
  return !/[\u0000-\u001f]/.test(href) && (!SCHEME.test(address) || WEB.test(address));
};

/** Parsers skip a line feed after <pre>. Without this, a text would lose an empty line with each parsing. */
function keepFirstLine(element: Element): void {
  const [first] = element.childNodes;
  if (element.tagName === 'pre' && first?.nodeName === '#text' && 'value' in first && first.value[0] === '\n')
    first.value = `\n${first.value}`;
}

// Links within a portable folder

export const isWebOrFragment = (address: string): boolean => /^(?:#|https?:|mailto:)/i.test(address);

/** Resolves a relative link in `file` to a path in the portable folder. Fails if it leads out of that. */
export function resolveLink(file: string, address: string): string {
  if (SCHEME.test(address) || address.startsWith('//') || address.includes('\\')) fail();
  return resolveFrom(file, decode(address.replace(/[?#].*$/s, '')));
}

export function resolveFrom(file: string, path: string): string {
  const target = posix.join(posix.dirname(file), path);
  if (path.startsWith('/')) fail();
  safePath(target);
  return target;
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return fail();
  }
}

const pathFrom = (file: string, target: string): string => posix.relative(posix.dirname(file), target);

export const encodedPath = (path: string): string => path.split('/').map(encodePortableComponent).join('/');

export const encodedPathFrom = (file: string, target: string): string => encodedPath(pathFrom(file, target));

/** The addresses of all links and pictures in a text. */
export const addressesIn = (html: string, names = ['href', 'src', 'data-file-path']): string[] => {
  const found: string[] = [];
  for (const { attrs } of elementsIn(parseFragment(html)))
    for (const { name, value } of attrs) if (names.includes(name) && value) found.push(value);
  return found;
};

// Formatted texts in an export

export interface ResolvedLink {
  href: string;
  target: string;
}

/** Finds the exported files that a formatted text refers to, and adds files for its pictures and broken links. */
interface FormattedTextFiles {
  /** The file of the record with this portable id. */
  fileOf(portableId: string): string | undefined;
  isWritten(path: string): boolean;
  /** Copies a picture into the folder and returns its path there. */
  copyPicture(source: string): Promise<string>;
  embedPicture(bytes: Buffer, extension: string): Promise<string>;
  /** Writes a notice about a link whose target isn't in the folder, and returns the notice's path. */
  writeLinkNotice(href: string): Promise<string>;
}

interface FileLinks {
  resolved: ResolvedLink[];
  unavailable: Map<string, string>;
}

const DATA_PICTURE = /^data:image\/(png|jpeg|gif|webp);base64,([a-z\d+/=]+)$/i;

/** Converts the formatted texts of one export, and collects the links in each record's file for the manifest. */
export class PortableHtml {
  readonly #files: FormattedTextFiles;
  readonly #links = new Map<string, FileLinks>();
  readonly #notices = new Map<string, string>();

  constructor(files: FormattedTextFiles) {
    this.#files = files;
  }

  linksOf(file: string): FileLinks {
    const links = this.#links.get(file) ?? { resolved: [], unavailable: new Map() };
    this.#links.set(file, links);
    return links;
  }

  /**
   * Converts a formatted field of the record in `file` to Markdown. The `companion` is the exact HTML for an import,
   * with paths in the folder for its pictures.
   */
  async convert(html: string, file: string): Promise<{ companion: string; markdown: string }> {
    const fragment = readHarmless(html);
    for (const element of elementsIn(fragment)) {
      for (const attribute of element.attrs) {
        const { name, value } = attribute;
        if (!value) continue;
        if (name === 'href') attribute.value = addressToCarry(value, file);
        if (name === 'src' || name === 'data-file-path')
          attribute.value = pathFrom(file, await this.#takePicture(value));
      }
      await this.#settleLink(element, file);
    }
    const companion = toHtml(fragment, html);
    return { companion, markdown: this.#toMarkdown(fragment, file) };
  }

  async #settleLink(element: Element, file: string): Promise<void> {
    const href = attributeOf(element, 'href');
    if (!href) return;
    const { resolved, unavailable } = this.linksOf(file);
    const target = this.#wrappedRecord(element);
    if (target) {
      if (!resolved.some((link) => link.href === href && link.target === target))
        resolved.push({ href, target });
      return;
    }
    if (href.startsWith('#') || SCHEME.test(href) || unavailable.has(href)) return;
    if (this.#files.isWritten(resolveLink(file, href))) return;
    const notice = this.#notices.get(href) ?? (await this.#files.writeLinkNotice(href));
    this.#notices.set(href, notice);
    unavailable.set(href, notice);
  }

  #takePicture(source: string): Promise<string> {
    if (!source.startsWith('data:image/')) return this.#files.copyPicture(source);
    const [, type = '', data = ''] = DATA_PICTURE.exec(source) ?? fail();
    return this.#files.embedPicture(Buffer.from(data, 'base64'), type.toLowerCase());
  }

  #recordOf(element: Element): string | undefined {
    const type = attributeOf(element, 'data-entity-type');
    const id = attributeOf(element, 'data-entity-id');
    return type && id ? this.#files.fileOf(`${type === 'timeline_event' ? 'event' : type}:${id}`) : undefined;
  }

  /** If a link contains only a mention, the file of the mentioned record. The mention itself then becomes the link. */
  #wrappedRecord(element: Element): string | undefined {
    if (element.tagName !== 'a') return undefined;
    const content = element.childNodes.filter((node) => !('value' in node && !node.value.trim()));
    const [only] = content;
    const isMentioned =
      content.length === 1 &&
      only &&
      'tagName' in only &&
      only.tagName === 'span' &&
      attributeOf(only, 'data-entity-mention') === 'true';
    return isMentioned ? this.#recordOf(only) : undefined;
  }

  #toMarkdown(fragment: Tree.DocumentFragment, file: string): string {
    this.#unwrapMentions(fragment);
    const { unavailable } = this.linksOf(file);
    // `htmlToMarkdown` accepts only web addresses, so other links get a placeholder address until it has run.
    const carried: string[] = [];
    const carry = (address: string) => `https://link-${carried.push(address) - 1}.lorewick.invalid/`;
    for (const element of elementsIn(fragment)) {
      const record = this.#recordOf(element);
      if (record) {
        element.tagName = 'a';
        element.nodeName = 'a';
        element.attrs = [{ name: 'href', value: encodedPathFrom(file, record) }];
      }
      for (const attribute of element.attrs) {
        const { name, value } = attribute;
        if (name === 'src') attribute.value = encodedPath(value);
        if (name !== 'href' || !value || SCHEME.test(value)) continue;
        const notice = unavailable.get(value);
        attribute.value = carry(notice ? encodedPathFrom(file, notice) : value);
      }
    }
    removeEmptyParagraphs(fragment);
    return htmlToMarkdown(serialize(fragment)).replace(
      /https:\/\/link-(\d+)\.lorewick\.invalid\//g,
      (name, index) => carried[Number(index)] ?? name,
    );
  }

  #unwrapMentions(fragment: Parent): void {
    for (const parent of [fragment, ...elementsIn(fragment)])
      parent.childNodes = parent.childNodes.flatMap((node) =>
        'tagName' in node && this.#wrappedRecord(node) ? node.childNodes : node,
      );
  }
}

/**
 * Returns the address under which a link is exported. If it can't be a path in the folder, as "/about" or "//site.org",
 * it becomes a web address, because the editor opens it as one.
 */
function addressToCarry(href: string, file: string): string {
  if (href.startsWith('#') || SCHEME.test(href)) return href;
  try {
    resolveLink(file, href);
    return href;
  } catch {
    return normalizeEditorLinkHref(href) ?? '';
  }
}

function removeEmptyParagraphs(fragment: Parent): void {
  const isEmpty = (node: Tree.ChildNode) =>
    node.nodeName === 'br' || (node.nodeName === '#text' && 'value' in node && !node.value.trim());
  for (const parent of [fragment, ...elementsIn(fragment)])
    parent.childNodes = parent.childNodes.filter(
      (node) => !('tagName' in node && node.tagName === 'p' && node.childNodes.every(isEmpty)),
    );
}
