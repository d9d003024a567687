import { createContext, useContext } from 'react';

interface OpenWorkspace {
  /** Its folder. */
  workspacePath: string | null;
  /** Its library's file, under whose name local storage keeps what belongs to this workspace. */
  databasePath: string | null;
}

/** For every view that has to name the open workspace; without one both are null. */
export const OpenWorkspaceContext = createContext<OpenWorkspace>({ workspacePath: null, databasePath: null });
export const useOpenWorkspace = (): OpenWorkspace => useContext(OpenWorkspaceContext);
