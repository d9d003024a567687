import type { Lorewick } from '../../shared/bridge';
import type { AppLocale } from '../../shared/locales';
import type { Terminology, WorkspaceSnapshot } from '../../shared/records';
import type { Translator } from '../i18n';
import type { ToastContextValue } from '../ui/toasts';
import { type Choice, followMoves } from './navigation/lastChoice';
import { ask } from './questions';
import { createSessionStore, type ReleaseNoteEntry, type SessionStore } from './store';
import { getTerminologyFromPlugins } from './terminology';

/** What operations need beside the state, and what must not redraw anything when it changes. */
interface WorkingValues {
  /** Of several projects that were asked for, the host ends in the last. */
  projectSwitches: number;
  /** Rises with every snapshot and feature change; an older answer must not undo them. */
  pluginRevision: number;
  refreshesInFlight: number;
  /** Ends when every refresh started so far has ended. */
  refreshChain: Promise<unknown>;
  nativeBackupRequestId: string | null;
  deletionsInFlight: Set<string>;
  creationsInFlight: Map<string, { choice: Choice; ended: Promise<void> }>;
  rewriteRequests: number;
}

/** What comes from the providers around the root view, and changes with the language. */
export interface Surroundings {
  t: Translator;
  showToast: ToastContextValue['showToast'];
  setLocale(locale: AppLocale): void;
  setMode(theme: string): void;
}

/** What the session asks of rooms above it. */
interface FromAbove {
  releaseNotesSince(lastSeenVersion: string, currentVersion: string): ReleaseNoteEntry[];
  /** Takes over the author's own settings that a restored backup brought; answers what kept it from doing so. */
  restoreAuthorState(snapshot: WorkspaceSnapshot): unknown;
}

/** The first argument of every session operation. It never changes; what it reads is always the newest. */
export interface SessionContext extends Surroundings, FromAbove {
  store: SessionStore;
  work: WorkingValues;
  bridge: Lorewick;
  storage: Storage;
  /** The words for books and chapters in the project shown. */
  terms(): Terminology;
  ask: typeof ask;
}

export function createSessionContext(
  bridge: Lorewick,
  surroundings: Surroundings,
  changes: FromAbove & Partial<SessionContext>,
): SessionContext {
  const ctx: SessionContext = {
    ...surroundings,
    store: createSessionStore(),
    work: {
      projectSwitches: 0,
      pluginRevision: 0,
      refreshesInFlight: 0,
      refreshChain: Promise.resolve(),
      nativeBackupRequestId: null,
      deletionsInFlight: new Set(),
      creationsInFlight: new Map(),
      rewriteRequests: 0,
    },
    bridge,
    storage: globalThis.localStorage,
    terms() {
      const { enabledPluginIds, project } = ctx.store.getState();
      return getTerminologyFromPlugins(enabledPluginIds, project?.projectType, ctx.t);
    },
    ask,
    ...changes,
  };
  followMoves(ctx.store);
  return ctx;
}
