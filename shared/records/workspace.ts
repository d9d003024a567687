import type { ManuscriptKind } from '../books/manuscriptKinds';
import type { AppLocale } from '../locales';
import type { AIProviderRecord, StyleProfileRecord } from './ai';
import type { DocumentRecord, ProjectRecord } from './documents';
import type { CharacterRecord, ItemRecord, LocationRecord, TimelineEventRecord } from './storyBible';

export interface NavLayoutNode {
  key: string;
  children: NavLayoutNode[];
}

export interface WorkspacePreferences {
  navLayout: NavLayoutNode[] | null;
  navOrderMode: 'default' | 'custom' | null;
  navExpandedKeys: string[];
  theme: string | null;
  locale: AppLocale | null;
  /**
   * The story bible's custom fields, by project. Absent until some are saved. A removed field has an empty list under its
   * own id, so that no other computer adds it again.
   */
  customFields?: Record<string, CustomFieldDef[]>;
}

export interface CustomFieldDef {
  id: string;
  label: string;
  appliesTo: 'character' | 'location' | 'both';
}

export interface StoryBiblePins {
  characters: string[];
  locations: string[];
}

export interface CustomManuscriptKind {
  id: string;
  label: string;
  description: string;
}

/** Settings that the interface keeps in its own storage. Backups and portable copies include them. */
export interface PortableAuthorPreferences {
  fields: Record<string, CustomFieldDef[]>;
  pins: Record<string, StoryBiblePins>;
  kinds: CustomManuscriptKind[];
  hiddenKinds: string[];
}

export interface NativeAuthorState {
  version: 1;
  preferences: PortableAuthorPreferences;
  journey: unknown;
}

export interface NativeAuthorStateRecord {
  restoreId: string;
  state: NativeAuthorState;
}

export interface WorkspaceSnapshot {
  databasePath: string;
  workspacePath: string;
  nativeAuthorState?: NativeAuthorStateRecord;
  portablePreferences?: PortableAuthorPreferences;
  project: ProjectRecord | null;
  projects: ProjectRecord[];
  document: DocumentRecord | null;
  documents: DocumentRecord[];
  styleProfile: StyleProfileRecord | null;
  aiProvider: AIProviderRecord;
  enabledPluginIds: string[];
  onboardingComplete: boolean;
  preferences: WorkspacePreferences;
}

export interface WorkspaceListing {
  /** The open workspace's folder, "" if none is open. */
  activePath: string;
  recent: { path: string; name: string; isActive: boolean }[];
}

export interface WorkspaceSearchCorpus {
  projects: ProjectRecord[];
  documents: DocumentRecord[];
  characters: CharacterRecord[];
  locations: LocationRecord[];
  timelineEvents: TimelineEventRecord[];
  items: ItemRecord[];
}

export interface FirstBookInput {
  title: string;
  subtitle?: string | null;
  manuscriptKind?: ManuscriptKind | null;
  coverImagePath?: string | null;
}

export interface OnboardingInput {
  enabledPluginIds: string[];
  /** The author was asked about tools too. If not, and `enabledPluginIds` has none, the enabled tools stay enabled. */
  choosesTools?: boolean;
  locale?: string;
  theme?: string;
}

export interface BackupRecord {
  filename: string;
  path: string;
  sizeBytes: number;
  createdAt: string;
  /** Set if the backup is damaged: what is missing in it, as far as it is known. */
  lost?: string[];
}
