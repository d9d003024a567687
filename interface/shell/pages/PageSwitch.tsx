import { type ComponentType, memo, Suspense, useEffect, useState } from 'react';
import { APP_NAME } from '../../../shared/identity';
import { useTranslation } from '../../i18n';
import type { SectionId } from '../../session/store';
import { Skeleton, Waiting } from '../../ui';
import styles from '../../ui/pages.module.css';
import { useSessionState } from '../useSession';
import { BlogPosts, Home, Manuscripts, NewsletterIssues, Project } from './bookPages';
import { Editor } from './Editor';
import {
  ActivityLog,
  DocumentLibrary,
  Media,
  Notes,
  ReferenceLibrary,
  Research,
  TagLibrary,
} from './libraryPages';
import { PageBoundary } from './PageBoundary';
import { Authors, Characters, Graph, Items, Timeline } from './storyPages';
import { Worldbuilding } from './Worldbuilding';
import { About, Help, Plugins, Settings, WritingStatsSection } from './workspacePages';

/** A component for each section: it reads its part of the session's state and passes it to the actual page. */
const sections: Record<SectionId, ComponentType> = {
  home: Home,
  settings: Settings,
  project: Project,
  editor: Editor,
  manuscripts: Manuscripts,
  'blog-posts': BlogPosts,
  'newsletter-issues': NewsletterIssues,
  library: DocumentLibrary,
  tags: TagLibrary,
  'reference-library': ReferenceLibrary,
  items: Items,
  graph: Graph,
  worldbuilding: Worldbuilding,
  authors: Authors,
  characters: Characters,
  research: Research,
  notes: Notes,
  timeline: Timeline,
  media: Media,
  plugins: Plugins,
  'writing-stats': WritingStatsSection,
  activity: ActivityLog,
  about: About,
  help: Help,
};

const LONG_MS = 5000;

/** Shown while the library is opened. After five seconds it says that this takes long, as it can on a failing disk. */
function Opening() {
  const t = useTranslation();
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), LONG_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className={styles.content}>
      <Skeleton />
      {isLong && (
        <Waiting className={styles.late}>{t('recovery.opensSlowly', { appName: APP_NAME })}</Waiting>
      )}
    </div>
  );
}

/** The page of the active section. Navigation has already checked that the section may be opened. */
export const PageSwitch = memo(function PageSwitch() {
  const activeSection = useSessionState((state) => state.activeSection);
  const visits = useSessionState((state) => state.sectionVisits);
  const isReady = useSessionState((state) => state.workspaceReady);
  // Before the library is loaded, the pages would show it as empty.
  if (!isReady) return <Opening />;
  const Section = sections[activeSection] ?? Home;
  return (
    <PageBoundary key={`${activeSection} ${visits}`}>
      <Suspense fallback={<Skeleton className={styles.content} />}>
        <Section />
      </Suspense>
    </PageBoundary>
  );
});
