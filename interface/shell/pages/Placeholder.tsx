import {
  Clock,
  GitFork,
  Image,
  type LucideIcon,
  Map as MapIcon,
  PenLine,
  ScrollText,
  Users,
} from 'lucide-react';
import { translateNavLabel, useTranslation } from '../../i18n';
import { PlaceholderPage } from '../../settings/PlaceholderPage';
import { EmptyState, PageHead } from '../../ui';
import type { SectionId } from '../session/store';
import { useSessionState } from '../session/useSession';
import styles from './pages.module.css';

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

/** The sections that wait for a project, the graph for a workspace. */
const WAITING: Partial<Record<SectionId, Texts>> = {
  graph: texts(GitFork, 'graph'),
  worldbuilding: texts(MapIcon, 'locations'),
  authors: {
    icon: PenLine,
    title: 'nav.authors',
    subtitle: 'authors.selectOrCreate',
    description: 'authors.empty',
  },
  characters: texts(Users, 'characters'),
  research: texts(ScrollText, 'research'),
  timeline: texts(Clock, 'events'),
  media: texts(Image, 'media'),
};

/** Stands in for a section that has nothing to show yet. */
export function Placeholder({ withHead = true }: { withHead?: boolean }) {
  const t = useTranslation();
  const section = useSessionState((state) => state.activeSection);
  const waiting = WAITING[section];
  if (waiting && withHead)
    return (
      <PlaceholderPage
        icon={waiting.icon}
        title={t(waiting.title)}
        subtitle={t(waiting.subtitle)}
        description={t(waiting.description)}
      />
    );
  return (
    <div className={withHead ? styles.content : undefined}>
      {withHead && <PageHead title={translateNavLabel(section, t)} />}
      <EmptyState>{t('common.dataStoredLocally')}</EmptyState>
    </div>
  );
}
