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
  /** A theme's id. */
  theme: string | null;
  locale: AppLocale | null;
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

/** What the author arranged in the interface itself, carried along by backups and portable copies. */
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
  /** "" when none is open. */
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
  /** The author was asked about the tools too. Else a list that names none leaves them as they are. */
  choosesTools?: boolean;
  locale?: string;
  theme?: string;
}

export interface BackupRecord {
  filename: string;
  path: string;
  sizeBytes: number;
  createdAt: string;
  /** Of one that was found damaged: names of what it has lost, as far as they are known. */
  lost?: string[];
}
