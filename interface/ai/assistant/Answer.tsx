/*
 * Turns an answer into React elements and frames it as a card with optional buttons. The body is
 * first split into blocks, then the text of each block or list item into runs, which become bold,
 * italic or plain text. Strings reach React as children, never as markup, which is what keeps tags
 * in an answer visible as text.
 */
import { Copy } from 'lucide-react';
import { Button } from '../../ui';
import { inlineRuns, markdownBlocks } from '../markdown';
import styles from './Answer.module.css';

const TAGS = { bold: 'strong', italic: 'em' } as const;

const Inline = ({ text }: { text: string }) =>
  inlineRuns(text).map(({ text: run, mark }, index) => {
    // A run without a mark has no tag and is returned as a bare string.
    const Tag = mark && TAGS[mark];
    return Tag ? <Tag key={index}>{run}</Tag> : run;
  });

/** Renders an AI model's answer. It is untrusted, so HTML and links in it stay plain text. */
export const MarkdownBody = ({ body }: { body: string }) => (
  <div className={styles.body}>
    {markdownBlocks(body).map((block, index) => {
      const key = `${index}`;
      if (block.kind === 'list')
        return (
          <ul key={key}>
            {block.items.map((item, at) => (
              <li key={at}>
                <Inline text={item} />
              </li>
            ))}
          </ul>
        );
      // Headings of any level become h4, one below the card's own h3. Whatever is neither a list
      // nor a heading is a paragraph.
      const Tag = block.kind === 'heading' ? 'h4' : 'p';
      return (
        <Tag key={key}>
          <Inline text={block.text} />
        </Tag>
      );
    })}
  </div>
);

interface AIResponseCardProps {
  title: string;
  body: string;
  warning?: string;
  actionLabel?: string;
  onAction?: () => void;
  busy?: boolean;
  copyLabel?: string;
  onCopy?: () => void;
}

export function AIResponseCard({
  title,
  body,
  warning,
  actionLabel,
  onAction,
  busy,
  copyLabel,
  onCopy,
}: AIResponseCardProps) {
  // The click handlers are wrapped so that the callbacks do not receive the click event.
  return (
    <article className={styles.card} aria-label={title}>
      <h3>{title}</h3>
      <MarkdownBody body={body} />
      {warning && <p className={styles.warning}>{warning}</p>}
      {((actionLabel && onAction) || onCopy) && (
        <footer>
          {onCopy && copyLabel && (
            <Button size="small" tone="plain" icon={Copy} onClick={() => onCopy()}>
              {copyLabel}
            </Button>
          )}
          {actionLabel && onAction && (
            <Button size="small" tone="accent" busy={busy} onClick={() => onAction()}>
              {actionLabel}
            </Button>
          )}
        </footer>
      )}
    </article>
  );
}
