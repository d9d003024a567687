import { createWritingSession, readWordCounter } from './history';

const legacyHistory = createWritingSession();

/** The words credited in all workspaces, and those in the history that earlier versions recorded. */
export const getGlobalWritingWordTotal = (): number =>
  legacyHistory.getSessionHistoryTotals().totalWords + Math.max(0, readWordCounter());
