import { translateNavLabel, useTranslation } from '../../i18n';
import { EmptyState, PageHead } from '../../ui';
import type { SectionId } from '../session/store';
import { useSessionState } from '../session/useSession';
import { getAvailableNavigationItems } from '../sidebar/navigationItems';
import styles from './pages.module.css';

/** The group of catalogue texts of each section that can stand without a project. */
const TEXTS: Partial<Record<SectionId, string>> = {
  graph: 'graph',
  worldbuilding: 'locations',
  characters: 'characters',
  research: 'research',
  timeline: 'events',
  media: 'media',
};

/** Sections that the navigation does not list. */
const OTHER_TITLES: Partial<Record<SectionId, string>> = {
  about: 'nav.about',
  help: 'nav.help',
  project: 'nav.manuscripts',
  editor: 'nav.manuscripts',
};

/** Stands in for a section that has nothing to show yet. */
export function Placeholder({ withHead = true }: { withHead?: boolean }) {
  const t = useTranslation();
  const { section, enabledPluginIds } = useSessionState((state) => ({
    section: state.activeSection,
    enabledPluginIds: state.enabledPluginIds,
  }));
  const item = getAvailableNavigationItems(enabledPluginIds, t).find(({ key }) => key === section);
  const texts = TEXTS[section] && `pages.placeholder.${TEXTS[section]}`;
  const title = texts ? `${texts}Title` : OTHER_TITLES[section];
  const description =
    section === 'authors' ? 'authors.empty' : texts ? `${texts}Desc` : 'common.dataStoredLocally';
  const subtitle = section === 'authors' ? 'authors.selectOrCreate' : texts && `${texts}Subtitle`;
  return (
    <div className={withHead ? styles.content : undefined}>
      {withHead && (
        <PageHead title={title ? t(title) : translateNavLabel(section, t)} line={subtitle && t(subtitle)} />
      )}
      <EmptyState icon={item?.icon}>{t(description)}</EmptyState>
    </div>
  );
}
