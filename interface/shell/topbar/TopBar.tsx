/*
 * Renders the bar across the top of the window, with navigation on the left, the search field in
 * the middle and the right panel's toggle and website link on the right. Sidebar state comes in as
 * properties, and the toggles only call back to the parent, so the component keeps no state of its
 * own. Whether going back or forward is possible is read from the session's state, and navigation
 * goes out through the session's callbacks.
 */
import {
  ArrowLeft,
  ArrowRight,
  Globe,
  PanelLeftClose,
  PanelLeftOpen,
  PanelRightClose,
  PanelRightOpen,
} from 'lucide-react';
import { APP_NAME, APP_WEBSITE_URL } from '../../../shared/identity';
import { useTranslation } from '../../i18n';
import { canNavigateBack, canNavigateForward } from '../../session/navigation/history';
import { IconButton, tooltip } from '../../ui';
import { useSession, useSessionState } from '../useSession';
import { SearchBox } from './SearchBox';
import styles from './TopBar.module.css';

interface TopBarProperties {
  /** Set even while the sidebar is hidden, so that the search field doesn't move. */
  leftSidebarWidth: number;
  leftSidebarCollapsed: boolean;
  /**
   * While true, the left toggle is disabled and its label names the lock instead of an action.
   */
  leftSidebarLockedByFocus: boolean;
  /**
   * If false, the right toggle isn't rendered, and `rightSidebarCollapsed` has no visible effect.
   */
  rightSidebarAvailable: boolean;
  rightSidebarCollapsed: boolean;
  onToggleLeftSidebar(): void;
  onToggleRightSidebar(): void;
}

export function TopBar(properties: TopBarProperties) {
  const { leftSidebarWidth, leftSidebarCollapsed, leftSidebarLockedByFocus } = properties;
  const t = useTranslation();
  const { callbacks, ctx } = useSession();
  const canGoBack = useSessionState(canNavigateBack);
  const canGoForward = useSessionState(canNavigateForward);
  // The lock is tested before the collapsed state, so a locked sidebar gets the lock's label
  // whether it is shown or hidden. The icon still follows `leftSidebarCollapsed` alone.
  const sidebarLabel = leftSidebarLockedByFocus
    ? 'nav.sidebarLockedByFocus'
    : leftSidebarCollapsed
      ? 'nav.showSidebar'
      : 'nav.hideSidebar';
  const railLabel = properties.rightSidebarCollapsed ? 'nav.showRightPanel' : 'nav.hideRightPanel';

  return (
    <header className={styles.bar} data-platform={ctx.bridge.platform}>
      <div className={styles.left} style={{ width: leftSidebarWidth + 4 }}>
        <IconButton
          size="large"
          icon={leftSidebarCollapsed ? PanelLeftOpen : PanelLeftClose}
          label={t(sidebarLabel)}
          disabled={leftSidebarLockedByFocus}
          onClick={properties.onToggleLeftSidebar}
        />
        <IconButton
          size="large"
          icon={ArrowLeft}
          label={t('nav.goBack')}
          disabled={!canGoBack}
          onClick={callbacks.onNavigateBack}
        />
        <IconButton
          size="large"
          icon={ArrowRight}
          label={t('nav.goForward')}
          disabled={!canGoForward}
          onClick={callbacks.onNavigateForward}
        />
        <button
          type="button"
          className={styles.home}
          aria-label={t('nav.home')}
          {...tooltip(t('nav.home'))}
          onClick={() => callbacks.onSectionChange('home')}
        >
          <Logo />
          <span>
            <b>{APP_NAME}</b>
            <small>{t('appInfo.by')}</small>
          </span>
        </button>
      </div>
      <SearchBox />
      <div className={styles.right}>
        {properties.rightSidebarAvailable && (
          <IconButton
            size="large"
            icon={properties.rightSidebarCollapsed ? PanelRightOpen : PanelRightClose}
            label={t(railLabel)}
            onClick={properties.onToggleRightSidebar}
          />
        )}
        <a
          href={APP_WEBSITE_URL}
          target="_blank"
          rel="noreferrer"
          className={styles.website}
          aria-label={t('about.officialWebsite')}
          {...tooltip(t('about.officialWebsite'))}
        >
          <Globe />
        </a>
      </div>
    </header>
  );
}

/**
 * Drawn with `currentColor`, so it takes the text colour of the button around it. It is hidden
 * from screen readers because that button already has an `aria-label`.
 */
const Logo = () => (
  <svg
    viewBox="0 0 20 20"
    fill="none"
    stroke="currentColor"
    strokeWidth="1.6"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
  >
    <path d="M10 1.8c3.3 3.5 5 6.2 5 8.9a5 5 0 0 1-10 0c0-2.7 1.7-5.4 5-8.9Z" />
    <path d="M10 9.5v8.7" />
  </svg>
);
