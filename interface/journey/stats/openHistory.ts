import { createWritingSession, type WritingSession } from '../history';

/** Without a key, what earlier versions recorded for no workspace in particular; with null, nothing. */
export const openHistory = (workspaceKey?: string | null): WritingSession =>
  workspaceKey === undefined ? createWritingSession() : createWritingSession(workspaceKey);
