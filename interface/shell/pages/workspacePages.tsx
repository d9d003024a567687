import { getWritingGoalProgress } from '../../journey/stats/goals';
import { useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { show } from './show';

export function Settings() {
  const { callbacks } = useSession();
  const state = useSessionState(({ project, enabledPluginIds }) => ({
    projectId: project?.id ?? null,
    ollamaEnabled: enabledPluginIds.includes('ollama-assistant'),
    aiEnabled: ['ollama-assistant', 'manuscript-analysis'].some((id) => enabledPluginIds.includes(id)),
  }));
  return show('SettingsPage', {
    ...callbacks,
    ...state,
    onOpenLocation: (projectId, id) => void callbacks.onLinkNavigate('location', id, projectId),
  });
}

export function Plugins() {
  const { callbacks } = useSession();
  const state = useSessionState(({ pluginStatus, enabledPluginIds }) => ({ pluginStatus, enabledPluginIds }));
  return show('PluginsPage', { ...callbacks, ...state });
}

export function WritingStats() {
  const { callbacks } = useSession();
  const terms = useTerms();
  const state = useSessionState(({ documents, projects, styleProfile, project, databasePath }) => ({
    documents,
    projects,
    styleProfile,
    projectId: project?.id ?? null,
    databasePath: databasePath,
  }));
  return show('WritingStatsPage', {
    ...state,
    terms,
    dailyGoalWords: getWritingGoalProgress(state.documents, terms)[0]?.goal,
    onOpenPlugins: () => callbacks.onSectionChange('plugins'),
  });
}

export const About = () => show('AboutPage', {});
export const Help = () => show('HelpPage', {});
