/*
 * Shows one of three story collections under a shared heading, with a control to switch between
 * them. The chosen tab is kept in the frame store rather than in the component, so other parts of
 * the shell can set it and it outlasts the page. `Worldbuilding` handles the switching and the
 * missing project, and `TabPage` gathers the session's data for the chosen collection.
 */
import { Map as MapIcon } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from '../../i18n';
import { trackFeatureOpened } from '../../session/featureReports';
import { mayLeave } from '../../session/unsavedWork';
import { PageHead, SegmentedControl } from '../../ui';
import styles from '../../ui/pages.module.css';
import type { WorldbuildingTab } from '../frame/frameStore';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { pages } from '../views';
import { Placeholder } from './Placeholder';
import { show } from './show';
import { focusOf, useEntryContext } from './storyPages';

const WORLDBUILDING_TABS: WorldbuildingTab[] = ['locations', 'organizations', 'secrets'];

/** Locations, organizations and secrets: one section with three tabs. */
export function Worldbuilding() {
  const t = useTranslation();
  const { frame, ctx } = useSession();
  const tab = useFrameState((state) => state.worldbuildingTab);
  const projectId = useSessionState((state) => state.project?.id);

  // Runs when the page appears and again at each change of tab, also if the tab was changed from
  // outside. Opening the secrets isn't reported.
  useEffect(() => {
    if (tab !== 'secrets') trackFeatureOpened(ctx.bridge, tab);
  }, [ctx, tab]);

  // The tab changes only if `mayLeave` agrees. It is given this same call, so that the choice can
  // be repeated after a refusal.
  function selectTab(worldbuildingTab: WorldbuildingTab) {
    if (mayLeave(() => selectTab(worldbuildingTab))) frame.setState({ worldbuildingTab });
  }

  // Has to stay below the hooks, because React needs the same hooks in the same order at every
  // render, with or without a project.
  if (!projectId) return <Placeholder section="worldbuilding" />;
  return (
    <div className={styles.content}>
      <PageHead
        icon={MapIcon}
        eyebrow={t('pages.placeholder.locationsTitle')}
        title={t('pages.placeholder.locationsSubtitle')}
        line={t('pages.placeholder.locationsDesc')}
      />
      <SegmentedControl
        className={styles.tabs}
        label={t('pages.placeholder.locationsTitle')}
        value={tab}
        options={WORLDBUILDING_TABS.map((value) => ({
          value,
          label: t(`pages.placeholder.worldbuildingTabs.${value}`),
        }))}
        onChange={selectTab}
      />
      <TabPage tab={tab} projectId={projectId} />
    </div>
  );
}

/**
 * The tabs have plural names, the entities singular ones: for the tab `organizations`, `focusOf`
 * is asked about `organization`.
 */
const FOCUS_TYPES = { locations: 'location', organizations: 'organization', secrets: 'secret' };

function TabPage({ tab, projectId }: { tab: WorldbuildingTab; projectId: string }) {
  const { callbacks } = useSession();
  const entryContext = useEntryContext();
  const { workspacePath, activeBookId, ...state } = useSessionState((shown) => ({
    workspacePath: shown.workspacePath,
    activeBookId: shown.activeBookId,
    documents: shown.documents,
    focusEntityId: focusOf(shown, FOCUS_TYPES[tab]),
    entityLinksEnabled: shown.enabledPluginIds.includes('entity-links'),
  }));
  const shared = { ...callbacks, ...state, projectId };
  if (tab === 'locations')
    return show(
      pages.LocationsTab,
      { ...shared, activeBookId, entryContext, workspacePath: workspacePath ?? '' },
      workspacePath ?? '',
    );
  // These two tabs get a book only in the context of a book; otherwise the property is left out
  // entirely. The locations above get the active book and the context separately.
  return show(tab === 'organizations' ? pages.OrganizationsTab : pages.SecretsTab, {
    ...shared,
    ...(entryContext === 'book' ? { manuscriptId: activeBookId } : {}),
  });
}
