/** Mentions of characters, places and other records in HTML: a mention is a `span` whose attributes name the record. */
import { isLinkEntityType, type LinkEntityType, type ReferenceMentionTarget } from '../records';

type Attributes = Readonly<Record<string, string | null | undefined>>;

/** A mention inside a formatted story-bible field. */
export interface EntityRichMention {
  entityType: LinkEntityType;
  entityId: string;
  label: string;
  projectId: string;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
const CONTROL_CHARACTER = /[\u0000-\u001f\u007f]/;

const isPlainText = (value: string | null | undefined, longest: number): value is string =>
  !!value && value.length <= longest && !CONTROL_CHARACTER.test(value);

export function readEntityRichMention(attributes: Attributes): EntityRichMention | null {
  const entityType = attributes['data-entity-type'];
  const entityId = attributes['data-entity-id'];
  const label = attributes['data-label'];
  const projectId = attributes['data-project-id'];
  return attributes['data-entity-mention'] === 'true' &&
    isLinkEntityType(entityType) &&
    isPlainText(entityId, 512) &&
    isPlainText(projectId, 512) &&
    isPlainText(label, 4096) &&
    label.trim() !== ''
    ? { entityType, entityId, label, projectId }
    : null;
}

export function entityRichMentionAttributes(mention: EntityRichMention): Record<string, string> {
  const attributes = {
    'data-entity-mention': 'true',
    'data-entity-type': mention.entityType,
    'data-entity-id': mention.entityId,
    'data-label': mention.label,
    'data-project-id': mention.projectId,
  };
  if (!readEntityRichMention(attributes)) throw new Error('Invalid entity mention.');
  return attributes;
}

/** Equal for all mentions of the same record. */
export const entityRichMentionKey = ({ projectId, entityType, entityId }: EntityRichMention): string =>
  JSON.stringify([projectId, entityType, entityId]);

/** Reads the target of a mention in an entry of the reference library. Returns null if it is no valid mention. */
export function readReferenceMention(attributes: Attributes): ReferenceMentionTarget | null {
  const entityType = attributes['data-entity-type'];
  const [projectId, manuscriptId, entityId] = ['project', 'manuscript', 'entity'].map((name) => {
    const id = attributes[`data-${name}-id`];
    return id && id.length <= 128 && id.trim() ? id : null;
  });
  return attributes['data-reference-mention'] === 'true' &&
    isLinkEntityType(entityType) &&
    projectId &&
    manuscriptId &&
    entityId
    ? { projectId, manuscriptId, entityType, entityId }
    : null;
}
