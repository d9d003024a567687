import { useTranslation } from '../i18n';
import { getTerminologyForSection, getTerminologyFromPlugins } from '../session/terminology';
import { useSessionState } from './useSession';

/** The words for books and chapters in the open project. */
export function useTerms() {
  const t = useTranslation();
  const enabledPluginIds = useSessionState((state) => state.enabledPluginIds);
  const projectType = useSessionState((state) => state.project?.projectType);
  return getTerminologyFromPlugins(enabledPluginIds, projectType, t);
}

/** The words for the list page of a section: "Blog posts" always uses those of a blog. */
export const useSectionTerms = (section: string) =>
  getTerminologyForSection(
    section,
    useSessionState((state) => state.enabledPluginIds),
    useTranslation(),
  );
