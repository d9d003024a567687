import { type ReactNode, useLayoutEffect, useState } from 'react';
import { AuthorJourneyProvider } from '../journey/AuthorJourneyProvider';
import { JourneyMapProvider } from '../journey/JourneyMapProvider';
import { ThemeUnlockProvider } from '../journey/themes/ThemeUnlockProvider';
import type { SessionContext } from '../session/context';
import { OpenWorkspaceContext } from '../session/openWorkspace';
import { TagsEnabledContext } from '../session/tagContexts';
import { useLibraryNotices } from '../settings/data/useLibraryNotices';
import { createSessionCallbacks } from './callbacks';
import { FindInView } from './find/FindInView';
import { AppShell } from './frame/AppShell';
import { createEditorFeed } from './frame/editorFeed';
import { createFrameStore } from './frame/frameStore';
import { syncFrameWithSession } from './frame/syncFrame';
import { StartupDialogs } from './StartupDialogs';
import { createSidebarLayout } from './sidebar/layout';
import { type Session, SessionProvider, useSessionState } from './useSession';

/** Everything that belongs to one open workspace. */
export function Workspace({ ctx }: { ctx: SessionContext }) {
  const [session] = useState(() => createSession(ctx));
  useLibraryNotices();
  useLayoutEffect(() => {
    const stopFollowing = syncFrameWithSession(ctx.store, session.frame, session.feed);
    return () => {
      stopFollowing();
      session.feed.stop();
    };
  }, [ctx, session]);
  return (
    <SessionProvider value={session}>
      <WorkspaceContexts>
        <JourneyProviders>
          <StartupDialogs />
          <AppShell />
          <Find />
        </JourneyProviders>
      </WorkspaceContexts>
    </SessionProvider>
  );
}

function createSession(ctx: SessionContext): Session {
  const frame = createFrameStore();
  return {
    ctx,
    frame,
    callbacks: createSessionCallbacks(ctx),
    layout: createSidebarLayout(),
    feed: createEditorFeed(frame, () => window.__lorewickSerializeEditorHtml?.()),
  };
}

function WorkspaceContexts({ children }: { children: ReactNode }) {
  const workspace = useSessionState(({ workspacePath, databasePath }) => ({ workspacePath, databasePath }));
  const isEnabled = useSessionState((state) => state.enabledPluginIds.includes('tags'));
  return (
    <TagsEnabledContext value={isEnabled}>
      <OpenWorkspaceContext value={workspace}>{children}</OpenWorkspaceContext>
    </TagsEnabledContext>
  );
}

function JourneyProviders({ children }: { children: ReactNode }) {
  const { workspaceReady, ...journey } = useSessionState((state) => ({
    databasePath: state.databasePath,
    documents: state.documents,
    projects: state.projects,
    workspaceReady: state.workspaceReady,
  }));
  return (
    <AuthorJourneyProvider {...journey}>
      <ThemeUnlockProvider {...journey} enabled={workspaceReady}>
        <JourneyMapProvider>{children}</JourneyMapProvider>
      </ThemeUnlockProvider>
    </AuthorJourneyProvider>
  );
}

function Find() {
  const scopeKey = useSessionState(({ workspacePath, activeSection, selectedDocumentId }) =>
    [workspacePath, activeSection, selectedDocumentId].join(':'),
  );
  return <FindInView scopeKey={scopeKey} />;
}
