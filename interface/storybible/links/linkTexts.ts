import { LINK_RELATIONS, type LinkEntityType, type LinkRecord } from '../../../shared/records';
import type { Translator } from '../../i18n';
import { storyKinds } from './storyKinds';
import type { LinkTargets } from './useLinkTargets';

export const relationLabel = ({ relation }: Pick<LinkRecord, 'relation'>): string =>
  LINK_RELATIONS.includes(relation) ? `links.relations.${relation}` : 'links.fallbacks.related';

/** The other end of a link as the list shows it. */
export function nameOfTarget(
  { type, id }: { type: LinkEntityType; id: string },
  targets: LinkTargets,
  t: Translator,
): string {
  const within = (text: string, detail: string) => (detail ? `${text} (${detail})` : text);
  if (type === 'document') {
    const document = targets.document.find((candidate) => candidate.id === id);
    return document ? within(document.title, document.type) : t('links.fallbacks.document');
  }
  if (type === 'timeline_event') {
    const event = targets.timeline_event.find((candidate) => candidate.id === id);
    return event ? within(event.title, event.eventDate) : t(storyKinds[type].unavailable);
  }
  const record = targets[type].find((candidate) => candidate.id === id);
  if (!record) return t(storyKinds[type].unavailable);
  return 'name' in record ? record.name : record.title;
}
