import {
  Clock,
  GitFork,
  Image,
  type LucideIcon,
  Map as MapIcon,
  PenLine,
  Telescope,
  Users,
} from 'lucide-react';
import { useTranslation } from '../../i18n';
import type { SectionId } from '../../session/store';
import { PlaceholderPage } from '../../settings/PlaceholderPage';

interface Texts {
  icon: LucideIcon;
  title: string;
  subtitle: string;
  description: string;
}

const texts = (icon: LucideIcon, group: string): Texts => ({
  icon,
  title: `pages.placeholder.${group}Title`,
  subtitle: `pages.placeholder.${group}Subtitle`,
  description: `pages.placeholder.${group}Desc`,
});

/** The sections that have a placeholder, with its texts. */
const WAITING = {
  graph: texts(GitFork, 'graph'),
  worldbuilding: texts(MapIcon, 'locations'),
  authors: {
    icon: PenLine,
    title: 'nav.authors',
    subtitle: 'authors.selectOrCreate',
    description: 'authors.empty',
  },
  characters: texts(Users, 'characters'),
  research: texts(Telescope, 'research'),
  timeline: texts(Clock, 'events'),
  media: texts(Image, 'media'),
} satisfies Partial<Record<SectionId, Texts>>;

/** Shown instead of a section as long as there is no project, or no workspace for the graph. */
export function Placeholder({ section }: { section: keyof typeof WAITING }) {
  const t = useTranslation();
  const { icon, title, subtitle, description } = WAITING[section];
  return <PlaceholderPage icon={icon} title={t(title)} subtitle={t(subtitle)} description={t(description)} />;
}
