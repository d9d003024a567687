import {
  BookOpen,
  Box,
  ChartLine,
  Clock,
  GitFork,
  History,
  House,
  Image,
  Library,
  type LucideIcon,
  Mail,
  Map as MapIcon,
  Newspaper,
  NotebookPen,
  PenLine,
  Plug,
  Settings,
  Tags,
  Telescope,
  Users,
} from 'lucide-react';
import { getEnabledNavItems, type NavIconName } from '../../../shared/features/sections';
import { type Translator, translateNavLabel } from '../../i18n';

export interface NavigationItem {
  /** Also the id of the section that it opens. */
  key: string;
  label: string;
  icon: LucideIcon;
}

const ICONS: Record<NavIconName, LucideIcon> = {
  BookOpen,
  Box,
  ChartLine,
  Clock,
  GitFork,
  Image,
  Library,
  Mail,
  Map: MapIcon,
  NotebookPen,
  PenLine,
  Newspaper,
  Telescope,
  Tags,
  Users,
};

/** The entries that are shown whatever plugins are enabled. */
const getCoreNavigationItems = (t: Translator): NavigationItem[] =>
  [
    { key: 'home', icon: House },
    { key: 'activity', icon: History },
    { key: 'plugins', icon: Plug },
    { key: 'settings', icon: Settings },
  ].map((item) => ({ ...item, label: translateNavLabel(item.key, t) }));

const buildPluginNavigationItems = (enabledPluginIds: readonly string[], t: Translator): NavigationItem[] =>
  getEnabledNavItems(enabledPluginIds).map(({ key, icon }) => ({
    key,
    icon: ICONS[icon],
    label: translateNavLabel(key, t),
  }));

export function getAvailableNavigationItems(
  enabledPluginIds: readonly string[],
  t: Translator,
): NavigationItem[] {
  const [home, ...rest] = getCoreNavigationItems(t);
  return [...(home ? [home] : []), ...buildPluginNavigationItems(enabledPluginIds, t), ...rest];
}
