import { useEffect } from 'react';
import { useStore } from '../../session/observable';
import { type AppUpdater, type AppUpdateState, createAppUpdater, describeUpdate } from './appUpdate';

let appUpdate: AppUpdater | null = null;
let isStarted = false;

/** The state is shared by the whole page, because opening another workspace remounts all components. */
export function useAppUpdate(): AppUpdateState {
  appUpdate ??= createAppUpdater(window.lorewick.app);
  const { store, start, ...operations } = appUpdate;
  useEffect(() => {
    if (!isStarted) start();
    isStarted = true;
  }, [start]);
  const facts = useStore(store, (state) => state);
  return { ...facts, ...describeUpdate(facts), ...operations };
}
