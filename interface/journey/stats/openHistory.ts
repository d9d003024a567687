import { createWritingSession, type WritingSession } from '../history';

/** Undefined opens the history that earlier versions recorded independently of workspaces; null opens an empty one. */
export const openHistory = (databasePath?: string | null): WritingSession =>
  databasePath === undefined ? createWritingSession() : createWritingSession(databasePath);
