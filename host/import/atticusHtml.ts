import type { SectionKind } from '../../shared/records';
import { normalizeEditorLinkHref } from '../../shared/text/links';
import { escapePrintHtml } from '../../shared/text/xml';
import type { AtticusNode } from './atticusRead';

/** The document type and section kind for an element of an Atticus book. */
export function mapAtticusType(
  list: 'frontMatter' | 'chapters',
  type: string,
): { type: 'part' | 'chapter' | 'section'; sectionKind: SectionKind | null } {
  if (list === 'chapters') return { type: type === 'part' ? 'part' : 'chapter', sectionKind: null };
  const kinds: Record<string, SectionKind> = { title: 'title_page', copyrights: 'copyright' };
  return { type: 'section', sectionKind: kinds[type] ?? 'custom' };
}

export const atticusNodeToHtml = (nodes: readonly AtticusNode[]): string =>
  nodes.map(renderAtticusBlock).filter(Boolean).join('\n') || '<p></p>';

const renderChildren = ({ children }: AtticusNode): string =>
  children.map((child) => (child.type ? renderAtticusBlock(child) : renderAtticusInline(child))).join('');

function renderAtticusBlock(node: AtticusNode): string {
  const { type, children } = node;
  switch (type) {
    case 'p':
    case 'h2':
    case 'h3':
    case 'h4':
      return `<${type}>${renderChildren(node)}</${type}>`;
    case 'blockquote':
    case 'calloutbox':
      return `<blockquote>${renderChildren(node)}</blockquote>`;
    case 'ul':
    case 'ol': {
      const items = children.filter((child) => child.type === 'li');
      return `<${type}>${items.map((item) => `<li>${renderChildren(item)}</li>`).join('')}</${type}>`;
    }
    case 'align_center':
      return `<p style="text-align:center">${renderChildren(node)}</p>`;
    case 'image':
      return renderImage(node);
    case 'page-break':
    case 'ornamental-break':
      return '<hr />';
    case 'scene':
      return renderChildren(node);
    default:
      return node.text ? `<p>${renderAtticusInline(node)}</p>` : renderChildren(node);
  }
}

function renderImage({ source = '', alternativeText }: AtticusNode): string {
  // Anything but a web address or an embedded image could name a file on this computer.
  if (!/^(?:https?:\/\/|data:image\/)/i.test(source)) return '';
  return `<p><img src="${escapePrintHtml(source)}" alt="${escapePrintHtml(alternativeText)}" /></p>`;
}

function renderAtticusInline(node: AtticusNode): string {
  if (!node.text) return renderChildren(node);
  const text = withMarks(node, escapePrintHtml(node.text).replaceAll('\n', '<br>'));
  const href = normalizeEditorLinkHref(node.address ?? '');
  return href ? `<a href="${escapePrintHtml(href)}">${text}</a>` : text;
}

function withMarks({ bold, italic, underline }: AtticusNode, text: string): string {
  if (bold && italic) return `<strong><em>${text}</em></strong>`;
  if (bold) return `<strong>${text}</strong>`;
  if (italic) return `<em>${text}</em>`;
  return underline ? `<u>${text}</u>` : text;
}
