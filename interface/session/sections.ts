import { isNavSectionEnabled } from '../../shared/features/sections';
import type { SectionId, SessionState } from './store';

const ALWAYS_AVAILABLE: SectionId[] = [
  'home',
  'activity',
  'plugins',
  'settings',
  'project',
  'editor',
  'about',
  'help',
];

/** The other sections come and go with their features. */
export const canOpenSection = (
  section: SectionId,
  { enabledPluginIds }: Pick<SessionState, 'enabledPluginIds'>,
) => ALWAYS_AVAILABLE.includes(section) || isNavSectionEnabled(section, enabledPluginIds);
