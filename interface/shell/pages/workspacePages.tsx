import { getWritingGoalProgress } from '../../journey/stats/goals';
import { useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { pages } from '../views';
import { show } from './show';

export function Settings() {
  const { callbacks } = useSession();
  const state = useSessionState(({ project, enabledPluginIds, importProgress }) => ({
    importProgress,
    projectId: project?.id ?? null,
    ollamaEnabled: enabledPluginIds.includes('ollama-assistant'),
    aiEnabled: ['ollama-assistant', 'manuscript-analysis'].some((id) => enabledPluginIds.includes(id)),
  }));
  return show(pages.SettingsPage, {
    ...callbacks,
    ...state,
    onOpenLocation: (projectId, id) => void callbacks.onLinkNavigate('location', id, projectId),
  });
}

export function Plugins() {
  const { callbacks } = useSession();
  const state = useSessionState(({ pluginStatus, enabledPluginIds }) => ({ pluginStatus, enabledPluginIds }));
  return show(pages.PluginsPage, { ...callbacks, ...state });
}

export function WritingStatsSection() {
  const { callbacks } = useSession();
  const terms = useTerms();
  const state = useSessionState(({ documents, projects, styleProfile, project, databasePath }) => ({
    documents,
    projects,
    styleProfile,
    projectId: project?.id ?? null,
    databasePath,
  }));
  return show(pages.WritingStatsPage, {
    ...state,
    terms,
    dailyGoalWords: getWritingGoalProgress(state.documents, terms)[0]?.goal,
    onOpenPlugins: () => callbacks.onSectionChange('plugins'),
  });
}

export const About = () => show(pages.AboutPage, {});
export const Help = () => show(pages.HelpPage, {});
