import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import type { LocationSaveInput } from '../../../shared/records';
import { useUnsavedWork } from '../../session/unsavedWork';
import { type LocationEditOwner, LocationEditSession, type LocationSaveResult } from './locationEditSession';

/**
 * The draft of a screen, which holds the author back while it has unsaved changes. `blocked` says that the screen is
 * busy with another change; `validate` may refuse a save by throwing.
 */
export function useLocationWorkspaceDraft(
  owner: LocationEditOwner,
  onSaved: (result: LocationSaveResult) => void,
  blocked: () => boolean,
  validate?: (input: LocationSaveInput) => void,
): LocationEditSession {
  const view = useRef({ owner, onSaved, blocked, validate });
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
          view.current.validate?.(input);
          const result = await window.lorewick.locations.save(input);
          if (!result) throw new Error('LOCATION_SAVE_FAILED');
          return result;
        },
        (result) => view.current.onSaved(result),
        () => view.current.blocked(),
      ),
  );

  useUnsavedWork(session);
  useEffect(() => session.leave, [session]);
  return session;
}
