import { useEffect, useLayoutEffect, useState } from 'react';
import { useLocale } from '../i18n';
import { createSessionContext, type Surroundings } from '../session/context';
import { tellNotSaved } from '../session/navigation/notSaved';
import { useStore } from '../session/observable';
import { completeRecovery } from '../session/snapshot';
import { onNotSaved } from '../session/unsavedWork';
import { getReleaseNotesSince } from '../settings/about/releaseNotes';
import { RecoveryPage } from '../settings/RecoveryPage';
import { useTheme } from '../ui/theme/ThemeProvider';
import { useToast } from '../ui/toasts';
import { restoreAuthorState } from './authorState';
import { installBackupHook } from './backupHook';
import { startSession } from './start';
import { Workspace } from './Workspace';

/** The root view: it owns the session, and shows the open workspace or the way back to one. */
export function App() {
  const { t, setLocale } = useLocale();
  const { showToast } = useToast();
  const { setMode } = useTheme();
  const surroundings: Surroundings = { t, setLocale, showToast, setMode };
  const [ctx] = useState(() =>
    createSessionContext(window.lorewick, surroundings, {
      releaseNotesSince: getReleaseNotesSince,
      restoreAuthorState,
    }),
  );
  useLayoutEffect(() => void Object.assign(ctx, surroundings));
  // Before any view listens: while a backup is made it keeps the keys from all of them.
  useLayoutEffect(() => installBackupHook(ctx), [ctx]);
  useLayoutEffect(() => onNotSaved((texts) => tellNotSaved(ctx, texts)), [ctx]);
  useEffect(() => startSession(ctx), [ctx]);

  const databasePath = useStore(ctx.store, (state) => state.databasePath);
  const workspaceError = useStore(ctx.store, (state) => state.workspaceError);
  if (workspaceError !== null)
    return (
      <RecoveryPage
        errorMessage={workspaceError}
        onRecovered={(snapshot) => completeRecovery(ctx, snapshot)}
      />
    );
  // Another workspace gets views of its own: none keeps state of the one before.
  return <Workspace key={databasePath ?? 'no-workspace'} ctx={ctx} />;
}
