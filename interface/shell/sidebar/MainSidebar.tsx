import { ChevronDown, ChevronRight, CircleQuestionMark, Info } from 'lucide-react';
import type { NavLayoutNode } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, IconButton, List, Row } from '../../ui';
import type { SectionId } from '../session/store';
import { useSession, useSessionState } from '../session/useSession';
import styles from './MainSidebar.module.css';
import { getAvailableNavigationItems } from './navigationItems';
import {
  DEFAULT_EXPANDED_NAV_KEYS,
  getCanonicalNavKeyOrder,
  hydrateNavLayout,
  visibleNavLayout,
} from './navLayout';

/** The workspace's sections, and the way to help. */
export function MainSidebar() {
  return (
    <>
      <Navigation />
      <SidebarFooter />
    </>
  );
}

function Navigation() {
  const t = useTranslation();
  const { callbacks } = useSession();
  const { activeSection, enabledPluginIds, preferences } = useSessionState((state) => ({
    activeSection: state.activeSection,
    enabledPluginIds: state.enabledPluginIds,
    preferences: state.workspacePreferences,
  }));
  const items = new Map(getAvailableNavigationItems(enabledPluginIds, t).map((item) => [item.key, item]));
  const keys = getCanonicalNavKeyOrder([...items.keys()]);
  const { navLayout, navOrderMode, navExpandedKeys } = preferences;
  const expanded = navLayout || navExpandedKeys.length > 0 ? navExpandedKeys : DEFAULT_EXPANDED_NAV_KEYS;

  const toggle = (key: string) =>
    callbacks.onNavPreferencesChange({
      navExpandedKeys: expanded.includes(key)
        ? expanded.filter((other) => other !== key)
        : [...expanded, key],
    });
  const entries = (nodes: NavLayoutNode[]) =>
    nodes.map(({ key, children }) => {
      const isExpanded = expanded.includes(key);
      return (
        <div key={key}>
          <Row
            icon={items.get(key)?.icon}
            current={key === activeSection}
            onClick={() => callbacks.onSectionChange(key as SectionId)}
            actions={
              children.length > 0 && (
                <IconButton
                  size="small"
                  icon={isExpanded ? ChevronDown : ChevronRight}
                  label={t(isExpanded ? 'nav.collapseSection' : 'nav.expandSection')}
                  onClick={() => toggle(key)}
                />
              )
            }
          >
            {items.get(key)?.label}
          </Row>
          {isExpanded && children.length > 0 && <List nested>{entries(children)}</List>}
        </div>
      );
    });
  return (
    <nav className={styles.navigation}>
      <List>{entries(visibleNavLayout(hydrateNavLayout(navLayout, keys, navOrderMode), keys))}</List>
    </nav>
  );
}

export function SidebarFooter() {
  const t = useTranslation();
  const { callbacks } = useSession();
  const activeSection = useSessionState((state) => state.activeSection);
  const link = (section: 'about' | 'help', icon: typeof Info) => (
    <Button
      tone="plain"
      icon={icon}
      aria-current={activeSection === section ? 'page' : undefined}
      onClick={() => callbacks.onSectionChange(section)}
    >
      {t(`nav.${section}`)}
    </Button>
  );
  return (
    <footer className={styles.footer}>
      {link('about', Info)}
      {link('help', CircleQuestionMark)}
    </footer>
  );
}
