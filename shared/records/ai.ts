import type { AIProviderType, StoryMemoryCategory } from './enumerations';

export interface AIProviderRecord {
  id: string;
  name: string;
  providerType: AIProviderType;
  baseUrl: string;
  model: string;
  /** Always null in the interface, which never gets the key. */
  apiKeyRef: string | null;
  hasApiKey?: boolean;
  /** The key could not be encrypted, and is kept in memory only until the application quits. */
  isApiKeyTemporary?: boolean;
  isDefault: boolean;
  createdAt: string;
  updatedAt: string;
}

export interface StyleProfileRecord {
  id: string;
  projectId: string;
  name: string;
  sourceDocumentIds: string[];
  summary: string | null;
  wordCount: number;
  sentenceCount: number;
  paragraphCount: number;
  averageSentenceLength: number;
  averageParagraphLength: number;
  commonWords: string[];
  commonPhrases: string[];
  overusedWords: string[];
  tone: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface StoryMemoryRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
  category: StoryMemoryCategory;
  content: string;
  createdAt: string;
  updatedAt: string;
}

export interface AIProviderSaveInput {
  id?: string;
  providerType: AIProviderType;
  baseUrl: string;
  model: string;
  /** null keeps the stored key if the server stays the same, an empty string removes the key. */
  apiKey: string | null;
}

export interface AIConnectionTestResult {
  ok: boolean;
  models: string[];
  message: string;
  provider: AIProviderRecord;
}

export interface AIGenerateResult {
  text: string;
  /** The text has reached the longest length, so its end is missing. */
  isCutOff: boolean;
  provider: AIProviderRecord;
}

export interface ManuscriptSuggestion {
  id: string;
  type: 'plot' | 'character' | 'pacing' | 'dialogue' | 'description' | 'structure' | 'style' | 'other';
  severity: 'critical' | 'major' | 'minor' | 'suggestion';
  title: string;
  description: string;
  chapterId?: string;
  suggestedEdit?: { location: string; original: string; replacement: string };
}

export interface ManuscriptAnalysisResult {
  suggestions: ManuscriptSuggestion[];
  manuscriptTitle: string;
  chapterCount: number;
}
