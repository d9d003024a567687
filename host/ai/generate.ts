import type { AIProviderRecord } from '../../shared/records';
import { generateWithOllama } from './ollama';
import { generateWithApi } from './openaiCompatible';

/** One answer to one prompt, from the provider with its readable key. */
export const generateText = (provider: AIProviderRecord, prompt: string): Promise<string> => {
  const { providerType, baseUrl, model, apiKeyRef } = provider;
  return providerType === 'api'
    ? generateWithApi(baseUrl, model, prompt, apiKeyRef)
    : generateWithOllama(baseUrl, model, prompt);
};
