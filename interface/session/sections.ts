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

/** Whether a section exists: most of them only while their feature is enabled. */
export const canOpenSection = (
  section: SectionId,
  { enabledPluginIds }: Pick<SessionState, 'enabledPluginIds'>,
) => ALWAYS_AVAILABLE.includes(section) || isNavSectionEnabled(section, enabledPluginIds);
