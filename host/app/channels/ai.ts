import type { Handlers } from '../../../shared/bridge';
import type { AIProviderRecord } from '../../../shared/records';
import { generateText } from '../../ai/generate';
import { buildScopedAnalysisRequest, parseAnalysisResponse } from '../../ai/manuscriptAnalysis';
import { testOllamaConnection } from '../../ai/ollama';
import { testApiConnection } from '../../ai/openaiCompatible';
import { getAIProviderWithoutKey, getAppAIProvider, saveAppAIProvider } from '../../ai/providerStore';
import { trackAnonymousEvent } from '../analytics/consent';
import { getDatabase } from '../appState';
import { requireAiGenerationPlugin, requireExtensionPlugin } from '../gates';
import { forwards } from './forwards';
import type { Sender } from './sender';

const reportUse = ({ providerType }: AIProviderRecord) =>
  trackAnonymousEvent({ name: 'ai_used', mode: providerType === 'api' ? 'cloud' : 'local' });

/** The interface gets the AI provider without its API key. */
export const ai: Handlers<Sender>['ai'] = {
  getProvider: getAIProviderWithoutKey,
  saveProvider: async (input) => ({ provider: await saveAppAIProvider(input) }),

  /** Saves the provider first, because the test needs the stored API key, which the page doesn't have. */
  async testProvider({ providerType, baseUrl, model, apiKey }) {
    const provider = await saveAppAIProvider({ providerType, baseUrl, model, apiKey });
    if (provider.providerType === 'local')
      return { ...(await testOllamaConnection(provider.baseUrl, provider.model)), provider };
    const saved = await getAppAIProvider();
    return { ...(await testApiConnection(saved.baseUrl, model, saved.apiKeyRef)), provider };
  },
  async generateText({ prompt }) {
    requireAiGenerationPlugin(getDatabase());
    if (typeof prompt !== 'string') throw new Error('Invalid request.');
    const provider = await getAppAIProvider();
    const reply = await generateText(provider, prompt);
    reportUse(provider);
    return { ...reply, provider: { ...provider, apiKeyRef: null, hasApiKey: Boolean(provider.apiKeyRef) } };
  },
  async analyzeManuscript({ projectId, manuscriptId }) {
    const database = getDatabase();
    requireExtensionPlugin(database, 'manuscript-analysis');
    const provider = await getAppAIProvider();
    const items = database.listItems({ projectId, manuscriptId });
    const { documents } = await database.getWorkspaceSnapshot();
    const book = buildScopedAnalysisRequest({ documents, projectId, manuscriptId, items });
    const { text } = await generateText(provider, book.prompt);
    const suggestions = parseAnalysisResponse(text, book.chapters);
    reportUse(provider);
    return { suggestions, manuscriptTitle: book.manuscript.title, chapterCount: book.chapters.length };
  },
};

export const aiMemory: Handlers<Sender>['aiMemory'] = forwards({
  list: 'getAIMemories',
  create: 'createAIMemory',
  delete: 'deleteAIMemory',
});

export const style: Handlers<Sender>['style'] = {
  analyze(input) {
    const database = getDatabase();
    requireExtensionPlugin(database, 'style-analyzer');
    return database.analyzeStyle(input);
  },
};
