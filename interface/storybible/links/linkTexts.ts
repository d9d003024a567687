import { LINK_RELATIONS, type LinkEntityType, type LinkRecord } from '../../../shared/records';
import type { Translator } from '../../i18n';
import { storyKinds } from './storyKinds';
import type { LinkTargets } from './useLinkTargets';

interface LinkEnd {
  type: LinkEntityType;
  id: string;
}

/** The translation key of a relation. It depends on the side: a character appears in a chapter, which features it. */
export function relationLabel(link: LinkRecord, other: LinkEnd): string {
  const { relation, sourceType, targetType, targetId } = link;
  if (!LINK_RELATIONS.includes(relation)) return 'links.fallbacks.related';
  const isSource = targetType === other.type && targetId === other.id;
  // If a document is the source of an "appears in" link, the relation is meant the other way: the record appears in it.
  const isReversed = relation === 'appears_in' && sourceType === 'document' && targetType !== 'document';
  return `links.${isSource === isReversed ? 'relationsBack' : 'relations'}.${relation}`;
}

/** The name of the record or document at the other end of a link. */
export function nameOfTarget({ type, id }: LinkEnd, targets: LinkTargets, t: Translator): string {
  const withDetail = (text: string, detail: string) => (detail ? `${text} (${detail})` : text);
  if (type === 'document') {
    const document = targets.document.find((candidate) => candidate.id === id);
    return document ? withDetail(document.title, document.type) : t('links.fallbacks.document');
  }
  if (type === 'timeline_event') {
    const event = targets.timeline_event.find((candidate) => candidate.id === id);
    return event ? withDetail(event.title, event.eventDate) : t(storyKinds[type].unavailable);
  }
  const record = targets[type].find((candidate) => candidate.id === id);
  if (!record) return t(storyKinds[type].unavailable);
  return 'name' in record ? record.name : record.title;
}
