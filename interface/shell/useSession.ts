import { createContext, useContext } from 'react';
import type { SessionContext } from '../session/context';
import { useStore } from '../session/observable';
import type { SessionCallbacks } from '../session/pageProperties';
import type { SessionState } from '../session/store';
import type { EditorFeed } from './frame/editorFeed';
import type { FrameState, FrameStore } from './frame/frameStore';
import type { SidebarLayoutStore } from './sidebar/layout';

/** What all components of a workspace share. It never changes: they read state from its stores, to avoid rerenders. */
export interface Session {
  ctx: SessionContext;
  callbacks: SessionCallbacks;
  frame: FrameStore;
  layout: SidebarLayoutStore;
  feed: EditorFeed;
}

export const SessionProvider = createContext<Session | null>(null);

export function useSession(): Session {
  const session = useContext(SessionProvider);
  if (!session) throw new Error('useSession must be used within the session');
  return session;
}

export const useSessionState = <Selected>(select: (state: SessionState) => Selected): Selected =>
  useStore(useSession().ctx.store, select);

export const useFrameState = <Selected>(select: (state: FrameState) => Selected): Selected =>
  useStore(useSession().frame, select);
