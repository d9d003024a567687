import { useTranslation } from '../i18n';
import { getTerminologyForSection, getTerminologyFromPlugins } from '../session/terminology';
import { useSessionState } from './useSession';

/** What books and chapters are called in the open project: in a blog, for example, chapters are "posts". */
export function useTerms() {
  const t = useTranslation();
  const enabledPluginIds = useSessionState((state) => state.enabledPluginIds);
  const projectType = useSessionState((state) => state.project?.projectType);
  return getTerminologyFromPlugins(enabledPluginIds, projectType, t);
}

/** What a section's list page calls books and chapters: "Blog posts" always uses the words for blogs. */
export const useSectionTerms = (section: string) =>
  getTerminologyForSection(
    section,
    useSessionState((state) => state.enabledPluginIds),
    useTranslation(),
  );
