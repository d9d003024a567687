/*
 * Connects one `LocationEditSession` to React for as long as the component is mounted. The session
 * is created once, but its callbacks read the latest properties through a ref, and it calls
 * `redraw` to make the component render again. The hook also registers the session as an unsaved
 * form and hands its changes to `useKeptForm`.
 */
import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import type { LocationSaveInput } from '../../../shared/records';
import { useKeptForm } from '../../session/drafts';
import { useUnsavedForm } from '../../session/unsavedWork';
import {
  keptLocationId,
  type LocationEditOwner,
  LocationEditSession,
  type LocationSaveResult,
} from './locationEditSession';

/**
 * The draft of the locations page. If it has unsaved changes, the author is asked before leaving. `blocked` returns
 * whether another change is in progress; `validate` can prevent a save by throwing.
 */
export function useLocationWorkspaceDraft(
  owner: LocationEditOwner,
  onSaved: (result: LocationSaveResult) => void,
  blocked: () => boolean,
  validate?: (input: LocationSaveInput) => void,
): LocationEditSession {
  const view = useRef({ owner, onSaved, blocked, validate });
  // Has no dependency list, so it runs after each commit. Without it, the session would keep
  // calling the functions of the first render.
  useLayoutEffect(() => {
    view.current = { owner, onSaved, blocked, validate };
  });
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [session] = useState(
    () =>
      new LocationEditSession(
        redraw,
        () => view.current.owner,
        async (input) => {
          // Runs before the request, so an error thrown here rejects the promise and nothing is
          // sent.
          view.current.validate?.(input);
          const result = await window.lorewick.locations.save(input);
          if (!result) throw new Error('LOCATION_SAVE_FAILED');
          return result;
        },
        (result) => view.current.onSaved(result),
        () => view.current.blocked(),
      ),
  );

  useUnsavedForm(session);
  const { draft, dirty } = session;
  const { baseline, form, moveSubtree } = draft ?? {};
  // Without unsaved changes the kept form is null.
  useKeptForm(draft && keptLocationId(draft.original), dirty ? { baseline, form, moveSubtree } : null);
  // Returns `leave` as the cleanup without calling it, so it runs on unmount.
  useEffect(() => session.leave, [session]);
  return session;
}
