import { translateNavLabel, useTranslation } from '../../i18n';
import { EmptyState, PageHead } from '../../ui';
import type { SectionId } from '../session/store';
import { getAvailableNavigationItems } from '../sidebar/navigationItems';
import styles from './pages.module.css';

/** Catalogue texts of the sections that can stand without a project: title, what is there, what it is for. */
const TEXTS: Partial<Record<SectionId, [title: string, subtitle: string, description: string]>> = {
  graph: placeholder('graph'),
  worldbuilding: placeholder('locations'),
  authors: ['nav.authors', 'authors.selectOrCreate', 'authors.empty'],
  characters: placeholder('characters'),
  research: placeholder('research'),
  timeline: placeholder('events'),
  media: placeholder('media'),
};

function placeholder(name: string): [string, string, string] {
  return [
    `pages.placeholder.${name}Title`,
    `pages.placeholder.${name}Subtitle`,
    `pages.placeholder.${name}Desc`,
  ];
}

/** Stands in for a section that has nothing to show yet. */
export function Placeholder({ section }: { section: SectionId }) {
  const t = useTranslation();
  const icon = getAvailableNavigationItems([], t).find(({ key }) => key === section)?.icon;
  const [title, subtitle, description] = TEXTS[section] ?? [];
  return (
    <div className={styles.content}>
      <PageHead title={title ? t(title) : translateNavLabel(section, t)} line={subtitle && t(subtitle)} />
      <EmptyState icon={icon}>{t(description ?? 'common.dataStoredLocally')}</EmptyState>
    </div>
  );
}
