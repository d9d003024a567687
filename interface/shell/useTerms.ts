import { useTranslation } from '../i18n';
import { getTerminologyForSection, getTerminologyFromPlugins } from '../session/terminology';
import { useSessionState } from './useSession';

/** The words for books and chapters in the project shown. */
export function useTerms() {
  const t = useTranslation();
  const enabledPluginIds = useSessionState((state) => state.enabledPluginIds);
  const projectType = useSessionState((state) => state.project?.projectType);
  return getTerminologyFromPlugins(enabledPluginIds, projectType, t);
}

/** The list pages have words of their own. */
export const useSectionTerms = (section: string) =>
  getTerminologyForSection(
    section,
    useSessionState((state) => state.enabledPluginIds),
    useTranslation(),
  );
