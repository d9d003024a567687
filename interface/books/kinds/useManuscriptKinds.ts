import { useEffect, useReducer } from 'react';
import { getLocalizedManuscriptKinds, type ManuscriptKindChoice, useTranslation } from '../../i18n';
import { CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, type ManuscriptKindOption } from './kindStore';

/** The kinds a picker offers now, also after they were changed elsewhere. */
export function useManuscriptKinds(choice: ManuscriptKindChoice): ManuscriptKindOption[] {
  const t = useTranslation();
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    window.addEventListener(CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, redraw);
    return () => window.removeEventListener(CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, redraw);
  }, []);
  return getLocalizedManuscriptKinds(t, choice);
}
