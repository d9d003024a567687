import { CreateBookDialog } from '../books/kinds/CreateBookDialog';
import { openSettingsTab } from '../session/settingsTabs';
import {
  completeOnboarding,
  createFirstBook,
  createFirstChapter,
  dismissWhatsNew,
  exploreAfterFirstBook,
} from '../session/startupDialogs';
import { FirstBookReadyDialog } from '../settings/FirstBookReadyDialog';
import { AnalyticsConsentPrompt } from '../settings/general/AnalyticsConsentPrompt';
import { OnboardingDialog } from '../settings/onboarding/OnboardingDialog';
import { WhatsNewDialog } from '../settings/onboarding/WhatsNewDialog';
import { useSession, useSessionState } from './useSession';
import { useTerms } from './useTerms';

/** The dialogs that may open at the start. The session's state says which of them are open. */
export function StartupDialogs() {
  const { ctx } = useSession();
  const terms = useTerms();
  const state = useSessionState((session) => ({
    showOnboarding: session.showOnboarding,
    showCreateFirstBook: session.showCreateFirstBook,
    isFirstBookReady: session.firstBookReadyManuscriptId !== null,
    showWhatsNew: session.showWhatsNew,
    releaseNotes: session.whatsNewReleaseNotes,
    appVersion: session.appVersion ?? '0.0.0',
    projectId: session.project?.id ?? null,
    workspaceReady: session.workspaceReady,
  }));
  const isAsking = state.showOnboarding || state.showCreateFirstBook || state.showWhatsNew;

  return (
    <>
      <OnboardingDialog open={state.showOnboarding} onComplete={(input) => completeOnboarding(ctx, input)} />
      <CreateBookDialog
        open={state.showCreateFirstBook}
        projectId={state.projectId}
        allowDismiss={false}
        termsNewManuscript={terms.newManuscript}
        onClose={() => ctx.store.setState({ showCreateFirstBook: false })}
        onCreate={(input) => createFirstBook(ctx, input)}
      />
      <FirstBookReadyDialog
        open={state.isFirstBookReady}
        onCreateChapter={() => void createFirstChapter(ctx)}
        onExplore={() => exploreAfterFirstBook(ctx)}
      />
      <WhatsNewDialog
        open={state.showWhatsNew}
        currentVersion={state.appVersion}
        releaseNotes={state.releaseNotes}
        onDismiss={() => dismissWhatsNew(ctx)}
      />
      <AnalyticsConsentPrompt
        eligible={state.workspaceReady && !isAsking}
        onPrivacy={() => openSettingsTab('privacy')}
      />
    </>
  );
}
