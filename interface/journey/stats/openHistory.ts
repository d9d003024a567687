import { createWritingSession, type WritingSession } from '../history';

/** Without a key, what earlier versions recorded for no workspace in particular; with null, nothing. */
export const openHistory = (databasePath?: string | null): WritingSession =>
  databasePath === undefined ? createWritingSession() : createWritingSession(databasePath);
