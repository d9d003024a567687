import MarkdownIt, { type Token } from 'markdown-it';
import { type JSX, type ReactNode, useMemo } from 'react';
import styles from './ChangelogMarkdown.module.css';

// Enables only the Markdown that release notes use. Everything else, above all HTML, is shown as plain text.
const markdown = new MarkdownIt('zero').enable([
  ...['heading', 'lheading', 'list', 'fence'],
  ...['emphasis', 'backticks', 'link', 'autolink', 'image', 'newline'],
]);
// Accepts all addresses here: `element` decides which become links, and shows only the text of the others.
markdown.validateLink = () => true;

const isWebAddress = (href: string) => /^https?:\/\//i.test(href);

const ELEMENTS: Record<string, keyof JSX.IntrinsicElements> = {
  paragraph_open: 'p',
  bullet_list_open: 'ul',
  ordered_list_open: 'ol',
  list_item_open: 'li',
  strong_open: 'strong',
  em_open: 'em',
};

/** Nests the flat list of tokens: an element contains all tokens up to its closing token, which has the same level. */
function nodes(tokens: readonly Token[]): ReactNode[] {
  const [token, ...rest] = tokens;
  if (!token) return [];
  const isEnd = ({ nesting, level }: Token) => nesting < 0 && level === token.level;
  const end = token.nesting > 0 ? rest.findIndex(isEnd) : 0;
  return [element(token, nodes(rest.slice(0, end)), tokens.length), ...nodes(rest.slice(end))];
}

function element(token: Token, content: ReactNode[], key: number): ReactNode {
  const Element = ELEMENTS[token.type];
  if (Element && !token.hidden) return <Element key={key}>{content}</Element>;
  switch (token.type) {
    case 'heading_open':
      return ['h1', 'h2'].includes(token.tag) ? <h3 key={key}>{content}</h3> : <h4 key={key}>{content}</h4>;
    case 'link_open': {
      const href = String(token.attrGet('href'));
      if (!isWebAddress(href)) return content;
      return (
        <a key={key} href={href} target="_blank" rel="nofollow noopener">
          {content}
        </a>
      );
    }
    case 'code_inline':
      return <code key={key}>{token.content}</code>;
    case 'hardbreak':
      return <br key={key} />;
    case 'softbreak':
      return '\n';
    case 'inline':
      return nodes(token.children ?? []);
    case 'image':
      return `![${token.content}](${token.attrGet('src')})`;
    case 'fence':
      return <p key={key}>{[token.markup + token.info, token.content + token.markup].join('\n')}</p>;
    default:
      return token.nesting > 0 ? content : token.content;
  }
}

function draw(text: string): ReactNode {
  try {
    return nodes(markdown.parse(text, {}));
  } catch (error) {
    console.error(error);
    return <p>{text}</p>;
  }
}

export function ChangelogMarkdown({ markdown: text }: { markdown: string }) {
  const content = useMemo(() => draw(text), [text]);
  return <div className={styles.notes}>{content}</div>;
}
