import { useEffect } from 'react';
import { useStore } from '../../session/observable';
import { type AppUpdate, type AppUpdateState, createAppUpdate, describeUpdate } from './appUpdate';

let appUpdate: AppUpdate | null = null;
let isStarted = false;

/** One for the life of the page: another workspace gets new views, but the application's update is the same. */
export function useAppUpdate(): AppUpdateState {
  appUpdate ??= createAppUpdate(window.lorewick.app);
  const { store, start, ...operations } = appUpdate;
  useEffect(() => {
    if (!isStarted) start();
    isStarted = true;
  }, [start]);
  const facts = useStore(store, (state) => state);
  return { ...facts, ...describeUpdate(facts), ...operations };
}
