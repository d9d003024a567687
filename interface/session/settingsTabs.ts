/** The tabs of the settings page, and `openSettingsTab` for links to them from other views. */
import {
  ArchiveRestore,
  type LucideIcon,
  Palette,
  PanelRight,
  ShieldCheck,
  SlidersHorizontal,
  Sparkles,
} from 'lucide-react';
import { rememberedChoice } from './remembered';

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

export const settingsTab = rememberedChoice<SettingsTab>(
  STORAGE_KEY,
  SETTINGS_TABS.map(({ id }) => id),
  'general',
);

/** Opens the settings on a tab. Stores it before the event: if the page isn't open yet, it starts on the stored tab. */
export function openSettingsTab(tab: SettingsTab = 'general'): void {
  settingsTab.write(tab);
  window.dispatchEvent(new CustomEvent(OPEN_SETTINGS_EVENT, { detail: { tab } }));
}
