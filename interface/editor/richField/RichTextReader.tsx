import { canonicalEntityRichHtml } from '../../../shared/text/richText';
import { StatusCallout } from '../../ui';
import '../schema/prose.css';
import './richField.css';
import type { EntityRichField } from './useEntityRichField';

interface RichTextReaderProps {
  field: Pick<EntityRichField, 'value' | 'inputFormat' | 'error'>;
  /** Shown when there is nothing to read. */
  emptyText: string;
}

/** The text of a field where it is only read. */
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
  // The canonical form holds nothing that runs.
  return <div className={look} dangerouslySetInnerHTML={{ __html: canonicalEntityRichHtml(value) }} />;
}
