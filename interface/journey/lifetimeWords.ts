import { createWritingSession, readWordCounter } from './history';

const legacyHistory = createWritingSession();

/** Every word ever credited on this installation. */
export const getGlobalWritingWordTotal = (): number =>
  legacyHistory.getSessionHistoryTotals().totalWords + Math.max(0, readWordCounter());
