/*
 * Draws the window's frame and decides what the button for the right sidebar does. Hooks read the
 * session and frame state, and `useFrameView` turns them into one `view` that settles which
 * sidebars are drawn and how wide they are. That view goes down to the top bar and the rail, while
 * changes go back through `layout` and the functions of `railRouting`. An open quick view
 * overrides the view's collapsed state in the top bar and in the toggle, so both must treat it
 * alike.
 */
import { Suspense, useEffect, useRef } from 'react';
import { useTranslation } from '../../i18n';
import { AppUpdate } from '../../settings/about/AppUpdateBanner';
import { PageSwitch } from '../pages/PageSwitch';
import { PanelResizeHandle } from '../sidebar/PanelResizeHandle';
import { Sidebar } from '../sidebar/Sidebar';
import { TopBar } from '../topbar/TopBar';
import { useFrameState, useSession, useSessionState } from '../useSession';
import styles from './AppShell.module.css';
import { NavigationNotice } from './NavigationNotice';
import { Rail } from './Rail';
import { closeQuickView, flipRail } from './railRouting';
import { restoreScrollPositions } from './scrollPositions';
import { useBookAuthorName } from './useBookAuthorName';
import { useFrameView } from './useFrameView';

/** The layout of the window: top bar, left sidebar, page, and right sidebar ("rail"). */
export function AppShell() {
  const t = useTranslation();
  const session = useSession();
  const { ctx, frame, layout } = session;
  const view = useFrameView();
  useBookAuthorName();
  const activeSection = useSessionState((state) => state.activeSection);
  // A boolean rather than the record itself: the value stays `true` when one record replaces
  // another.
  const isQuickViewOpen = useFrameState((state) => state.quickView !== null);
  const page = useRef<HTMLElement>(null);
  // The element is passed as a getter because `main` has a key and is replaced with each change of
  // section. An element read once here would soon be a detached one.
  useEffect(() => restoreScrollPositions(ctx.store, () => page.current), [ctx]);

  // The order of the cases matters. An open record is closed first, since the top bar shows the
  // sidebar as open then. A pending note request comes next, and without either the rail is simply
  // flipped.
  function toggleRail() {
    if (isQuickViewOpen) closeQuickView(session);
    else if (frame.getState().noteOpenRequest) {
      // With a request and a sidebar that `view` reports as collapsed, dropping the request is all
      // that a press does.
      frame.setState({ noteOpenRequest: null });
      if (!view.rightSidebarCollapsed) flipRail(session);
    } else flipRail(session);
  }

  return (
    <div className={styles.window}>
      <div className={styles.top}>
        <TopBar
          leftSidebarWidth={view.widths.left || layout.store.getState().left}
          leftSidebarCollapsed={!view.leftSidebarShown}
          leftSidebarLockedByFocus={view.immersiveEditor}
          rightSidebarAvailable={view.rightSidebarAvailable || isQuickViewOpen}
          rightSidebarCollapsed={!isQuickViewOpen && view.rightSidebarCollapsed}
          onToggleLeftSidebar={layout.toggleLeftCollapsed}
          onToggleRightSidebar={toggleRail}
        />
        <NavigationNotice />
        <AppUpdate />
      </div>
      <div className={styles.desk}>
        {view.leftSidebarShown && (
          <aside className={styles.sidebar} style={{ width: view.widths.left }}>
            <Sidebar />
            <PanelResizeHandle onDrag={layout.resizeLeft} onDragEnd={layout.persistLayout} />
          </aside>
        )}
        <main
          ref={page}
          key={activeSection} // remounts the element, so that another page isn't scrolled like the last one
          className={styles.page}
          data-fills={['graph', 'tags', 'reference-library'].includes(activeSection) || undefined}
        >
          <PageSwitch />
        </main>
        {view.rightSidebarShown && (
          <aside
            aria-label={t('settings.editorRightSidebar')}
            className={styles.sidebar}
            style={{ width: view.widths.right }}
          >
            <PanelResizeHandle invert onDrag={layout.resizeRight} onDragEnd={layout.persistLayout} />
            <Suspense>
              <Rail view={view} />
            </Suspense>
          </aside>
        )}
      </div>
    </div>
  );
}
