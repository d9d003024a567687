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
import { About, Help, Plugins, Settings, WritingStats } from './workspacePages';

/** Each reads its slice of the session and gives it to the page. */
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
  'writing-stats': WritingStats,
  activity: ActivityLog,
  about: About,
  help: Help,
};

const LONG_MS = 5000;

/** A failing disk thinks for long about what it refuses to read. */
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

/** The page of the active section. Whether a section may be entered was decided where the author moved. */
export const PageSwitch = memo(function PageSwitch() {
  const activeSection = useSessionState((state) => state.activeSection);
  const visits = useSessionState((state) => state.sectionVisits);
  const isReady = useSessionState((state) => state.workspaceReady);
  // Pages would call a library empty that is only not read yet.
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
