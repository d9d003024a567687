/*
 * Declares the requests for style analysis, AI providers, text generation and the memory of a
 * story. Each entry ties a channel to the types of its arguments and result, and to the check that
 * the host makes on arrival.
 */
import type {
  AIConnectionTestResult,
  AIGenerateResult,
  AIProviderRecord,
  AIProviderSaveInput,
  ManuscriptAnalysisResult,
  StoryMemoryCategory,
  StoryMemoryRecord,
  StyleProfileRecord,
} from '../records';
import { request } from './define';

/**
 * Only `projectId` is covered by the declared check, which knows string fields; the list
 * `documentIds` isn't.
 */
export const style = {
  analyze: request<
    [input: { projectId: string; documentIds: string[] }],
    { styleProfile: StyleProfileRecord }
  >('lorewick:style:analyze', ['projectId']),
};

/**
 * "record" proves only that a plain object arrived. The types of its fields hold at compile time,
 * so a handler can't rely on them for what it receives.
 */
export const ai = {
  getProvider: request<[], AIProviderRecord>('lorewick:ai:get-provider'),
  saveProvider: request<[input: AIProviderSaveInput], { provider: AIProviderRecord }>(
    'lorewick:ai:save-provider',
    'record',
  ),
  testProvider: request<[input: Omit<AIProviderSaveInput, 'id'>], AIConnectionTestResult>(
    'lorewick:ai:test-provider',
    'record',
  ),
  generateText: request<[input: { prompt: string }], AIGenerateResult>('lorewick:ai:generate', 'record'),
  analyzeManuscript: request<[input: { projectId: string; manuscriptId: string }], ManuscriptAnalysisResult>(
    'lorewick:ai:analyze-manuscript',
    ['projectId', 'manuscriptId'],
  ),
};

/**
 * When creating an entry, `category` and `content` aren't among the checked fields. Deleting needs
 * no project, just the id of the entry.
 */
export const aiMemory = {
  list: request<[input: { projectId: string; manuscriptId: string }], StoryMemoryRecord[]>(
    'lorewick:ai-memory:list',
    ['projectId', 'manuscriptId'],
  ),
  create: request<
    [input: { projectId: string; manuscriptId: string; category: StoryMemoryCategory; content: string }],
    StoryMemoryRecord
  >('lorewick:ai-memory:create', ['projectId', 'manuscriptId']),
  delete: request<[input: { memoryId: string }], void>('lorewick:ai-memory:delete', ['memoryId']),
};
