import { createContext, useContext } from 'react';

interface OpenWorkspace {
  /** The workspace's folder. */
  workspacePath: string | null;
  /** The workspace's database file. Keys in local storage contain it, to keep workspaces apart. */
  databasePath: string | null;
}

/** The open workspace, for all views. Both paths are null if none is open. */
export const OpenWorkspaceContext = createContext<OpenWorkspace>({ workspacePath: null, databasePath: null });
export const useOpenWorkspace = (): OpenWorkspace => useContext(OpenWorkspaceContext);
