/*
 * Gives a component the localized kinds of the open workspace and keeps them current. The list
 * isn't held in state: the change event only forces a render, and that render asks for the list
 * again.
 */
import { useEffect, useReducer } from 'react';
import { useTranslation } from '../../i18n';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { getLocalizedManuscriptKinds, type ManuscriptKindChoice } from './kindLabels';
import { CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, type ManuscriptKindOption } from './kindStore';

/** The kinds of books for a picker. The picker renders again when the kinds change elsewhere. */
export function useManuscriptKinds(
  choice?: Omit<ManuscriptKindChoice, 'databasePath'>,
): ManuscriptKindOption[] {
  const t = useTranslation();
  const { databasePath } = useOpenWorkspace();
  // The count itself is never read; a new number is just what makes React render. `redraw` stays
  // the same function between renders, so the effect can add it once and remove the same one.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    window.addEventListener(CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, redraw);
    return () => window.removeEventListener(CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, redraw);
  }, []);
  // `databasePath` comes last, so the open workspace's path is the one used.
  return getLocalizedManuscriptKinds(t, { ...choice, databasePath });
}
