/** The tabs of the settings page, and how another view opens the page on one of them. */
import {
  ArchiveRestore,
  type LucideIcon,
  Palette,
  PanelRight,
  ShieldCheck,
  SlidersHorizontal,
  Sparkles,
} from 'lucide-react';

export const OPEN_SETTINGS_EVENT = 'lorewick:open-settings';
const STORAGE_KEY = 'lorewick.settings.tab';

export const SETTINGS_TABS = [
  { id: 'general', labelKey: 'settings.tabs.general', icon: SlidersHorizontal },
  { id: 'appearance', labelKey: 'settings.tabs.appearance', icon: Palette },
  { id: 'editor', labelKey: 'settings.tabs.editor', icon: PanelRight },
  { id: 'ai', labelKey: 'settings.tabs.ai', icon: Sparkles },
  { id: 'data', labelKey: 'appInfo.backupData', icon: ArchiveRestore },
  { id: 'privacy', labelKey: 'settings.tabs.privacy', icon: ShieldCheck },
] as const satisfies readonly { id: string; labelKey: string; icon: LucideIcon }[];

export type SettingsTab = (typeof SETTINGS_TABS)[number]['id'];

const isSettingsTab = (value: unknown): value is SettingsTab => SETTINGS_TABS.some(({ id }) => id === value);

export function readSettingsTab(): SettingsTab {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    return isSettingsTab(stored) ? stored : 'general';
  } catch {
    return 'general';
  }
}

export function writeSettingsTab(tab: SettingsTab): void {
  try {
    localStorage.setItem(STORAGE_KEY, tab);
  } catch {
    // The page then opens on the tab stored before.
  }
}

/** Stored first: a settings page that opens because of the event starts on this tab. */
export function openSettingsTab(tab: SettingsTab = 'general'): void {
  writeSettingsTab(tab);
  window.dispatchEvent(new CustomEvent(OPEN_SETTINGS_EVENT, { detail: { tab } }));
}
