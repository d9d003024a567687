import type { AIProviderRecord } from '../../shared/records';
import { generateWithOllama } from './ollama';
import { generateWithApi } from './openaiCompatible';

/** One answer to one prompt, from the provider with its readable key. */
export async function generateText(provider: AIProviderRecord, prompt: string): Promise<string> {
  const { providerType, baseUrl, model, apiKeyRef } = provider;
  return withoutThoughts(
    providerType === 'api'
      ? await generateWithApi(baseUrl, model, prompt, apiKeyRef)
      : await generateWithOllama(baseUrl, model, prompt),
  );
}

/**
 * Some servers send what a model thought before its answer in the same text. Where the thoughts have no end the answer
 * never came; where they have no beginning, the server had put it into the question.
 */
const withoutThoughts = (text: string): string =>
  text.replace(/^[\s\S]*(?:<\/think>|\[\/THINK\])\s*|^\s*(?:<think>|\[THINK\])[\s\S]*/, '');
