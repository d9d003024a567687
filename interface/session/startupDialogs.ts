import { getActiveWorkflowMode } from '../../shared/features/sections';
import type { FirstBookInput, OnboardingInput } from '../../shared/records';
import type { SessionContext } from './context';
import { createChapter } from './create';
import {
  applyWorkspacePreferencesToUi,
  applyWorkspaceSnapshot,
  decideStartupDialogs,
  reportFailure,
} from './snapshot';

const LAST_SEEN_VERSION_KEY = 'lorewick.last-seen-app-version';

/** Rejects if the host refuses: the onboarding dialog then stays open and shows an error. */
export async function completeOnboarding(ctx: SessionContext, input: OnboardingInput): Promise<void> {
  const before = ctx.store.getState().project;
  const snapshot = await ctx.bridge.workspace.completeOnboarding(input);
  if (!snapshot) throw new Error('Onboarding failed.');
  const failure = applyWorkspaceSnapshot(ctx, snapshot, {
    ...decideStartupDialogs({ ...snapshot, onboardingComplete: true }),
  });
  applyWorkspacePreferencesToUi(snapshot.preferences, ctx);
  if (snapshot.project && before) {
    const projectType = getActiveWorkflowMode(snapshot.enabledPluginIds);
    const answer = await ctx.bridge.project.save({ id: before.id, projectType });
    if (answer && ctx.store.getState().project?.id === before.id)
      ctx.store.setState({ project: answer.project });
  }
  reportFailure(failure);
}

/** Rejects if the book could not be created: the dialog then stays open and shows an error. */
export async function createFirstBook(ctx: SessionContext, input: Partial<FirstBookInput>): Promise<void> {
  const { documents, showCreateFirstBook } = ctx.store.getState();
  const known = new Set(documents.filter(({ type }) => type === 'manuscript').map(({ id }) => id));
  const offersNextSteps = showCreateFirstBook && known.size === 0;
  const answer = await ctx.bridge.workspace.createFirstBook({ ...input, title: input.title ?? '' });
  if (!answer?.snapshot) throw new Error('Create book failed.');
  const created = answer.snapshot.documents.find(({ id, type }) => type === 'manuscript' && !known.has(id));
  const failure = applyWorkspaceSnapshot(ctx, answer.snapshot, {
    showCreateFirstBook: false,
    activeSection: 'home',
    ...(offersNextSteps ? { firstBookReadyManuscriptId: created?.id ?? null } : {}),
  });
  ctx.showToast(ctx.t('pages.manuscripts.createBook.createdSuccess'), 'success');
  reportFailure(failure);
}

export async function createFirstChapter(ctx: SessionContext): Promise<void> {
  const bookId = ctx.store.getState().firstBookReadyManuscriptId;
  ctx.store.setState({ firstBookReadyManuscriptId: null });
  if (bookId) await createChapter(ctx, bookId);
}

export function exploreAfterFirstBook({ store }: SessionContext): void {
  store.setState({
    firstBookReadyManuscriptId: null,
    selectedDocumentId: null,
    activeBookId: null,
    activeSection: 'home',
  });
}

/** Opens "What's new" after an update that brought release notes, at each start until the author dismisses it. */
export function checkWhatsNew(ctx: SessionContext): void {
  const { workspaceReady, showOnboarding, showCreateFirstBook, appVersion } = ctx.store.getState();
  if (!workspaceReady || showOnboarding || showCreateFirstBook || !appVersion) return;
  const lastSeen = readLastSeenVersion(ctx.storage);
  if (lastSeen === appVersion) return;
  const whatsNewReleaseNotes = lastSeen ? ctx.releaseNotesSince(lastSeen, appVersion) : [];
  if (whatsNewReleaseNotes.length === 0) storeLastSeenVersion(ctx.storage, appVersion);
  else ctx.store.setState({ whatsNewReleaseNotes, showWhatsNew: true });
}

export function dismissWhatsNew({ store, storage }: SessionContext): void {
  const { appVersion } = store.getState();
  if (appVersion) storeLastSeenVersion(storage, appVersion);
  store.setState({ showWhatsNew: false, whatsNewReleaseNotes: [] });
}

function readLastSeenVersion(storage: Storage): string | null {
  try {
    return storage.getItem(LAST_SEEN_VERSION_KEY)?.trim() || null;
  } catch {
    return null;
  }
}

function storeLastSeenVersion(storage: Storage, version: string): void {
  try {
    storage.setItem(LAST_SEEN_VERSION_KEY, version);
  } catch {
    // Local storage is full or disabled: this version's release notes may be shown again.
  }
}
