import { canonicalEntityRichHtml } from '../../../shared/text/richText';
import { StatusCallout } from '../../ui';
import '../schema/prose.css';
import './richField.css';
import type { EntityRichField } from './useEntityRichField';

interface RichTextReaderProps {
  field: Pick<EntityRichField, 'value' | 'inputFormat' | 'error'>;
  emptyText: string;
}

/** A read-only view of a formatted field. */
export const RichTextReader = ({ field, emptyText }: RichTextReaderProps) => (
  <>
    {field.error && (
      <StatusCallout variant="error" compact>
        {field.error}
      </StatusCallout>
    )}
    {field.value.trim() ? <Text {...field} /> : <p>{emptyText}</p>}
  </>
);

function Text({ value, inputFormat }: RichTextReaderProps['field']) {
  const look = 'editor-prose entity-rich-text-surface';
  if (inputFormat === 'plain') return <div className={look}>{value}</div>;
  // Sanitized: the canonical form contains no scripts.
  return <div className={look} dangerouslySetInnerHTML={{ __html: canonicalEntityRichHtml(value) }} />;
}
