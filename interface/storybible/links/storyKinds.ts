import { Box, Calendar, FileText, type LucideIcon, MapPin, Shield, Users } from 'lucide-react';
import type { CharacterRecord, LinkEntityType, LocationRecord } from '../../../shared/records';
import type { Translator } from '../../i18n';
import type { StoryRecords } from '../../session/storyLists';

export type StoryEntityType = keyof StoryRecords;

interface StoryKind<Stored> {
  icon: LucideIcon;
  /** Translation keys: what a record of this kind is called, and the text for a linked one that no longer exists. */
  label: string;
  unavailable: string;
  name(record: Stored): string;
  /** Shown beside the name, to tell records of the same name apart. */
  hint(record: Stored, t: Translator): string;
}

/** A character's role or a location's type in lower case, as it is shown beside a name. */
export const roleInWords = ({ role }: CharacterRecord, t: Translator) =>
  t(`storyBible.roles.${role}`).toLocaleLowerCase();
export const locationTypeInWords = ({ locationType }: LocationRecord, t: Translator) =>
  t(`storyBible.locationTypes.${locationType}`).toLocaleLowerCase();

export const storyKinds: { [Type in StoryEntityType]: StoryKind<StoryRecords[Type]> } = {
  character: {
    icon: Users,
    label: 'links.targetTypes.character',
    unavailable: 'links.fallbacks.character',
    name: ({ name }) => name,
    hint: roleInWords,
  },
  location: {
    icon: MapPin,
    label: 'links.targetTypes.location',
    unavailable: 'links.fallbacks.location',
    name: ({ name }) => name,
    hint: locationTypeInWords,
  },
  timeline_event: {
    icon: Calendar,
    label: 'links.targetTypes.timeline_event',
    unavailable: 'links.fallbacks.timelineEvent',
    name: ({ title }) => title,
    hint: ({ eventDate }, t) => eventDate || t('links.noDate'),
  },
  secret: {
    icon: Shield,
    label: 'book.quickView.secret',
    unavailable: 'book.quickView.secret',
    name: ({ title }) => title,
    hint: ({ revealPoint }, t) => revealPoint || t('book.quickView.secret').toLocaleLowerCase(),
  },
  organization: {
    icon: Users,
    label: 'book.quickView.organization',
    unavailable: 'book.quickView.organization',
    name: ({ name }) => name,
    hint: ({ organizationType }, t) =>
      organizationType || t('book.quickView.organization').toLocaleLowerCase(),
  },
  item: {
    icon: Box,
    label: 'items.singular',
    unavailable: 'items.unavailable',
    name: ({ name }) => name,
    hint: ({ category }) => category,
  },
};

/** Documents aren't story records, but can be linked too. */
const documentKind = { icon: FileText, label: 'links.targetTypes.document' };

export const linkTypeLabel = (type: LinkEntityType): string =>
  type === 'document' ? documentKind.label : storyKinds[type].label;
