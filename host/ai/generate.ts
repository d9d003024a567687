import type { AIProviderRecord } from '../../shared/records';
import { generateWithOllama } from './ollama';
import { generateWithApi } from './openaiCompatible';

/** Sends a prompt to the provider and returns the model's reply. `apiKeyRef` must be the decrypted API key. */
export async function generateText(provider: AIProviderRecord, prompt: string) {
  const { providerType, baseUrl, model, apiKeyRef } = provider;
  const reply =
    providerType === 'api'
      ? await generateWithApi(baseUrl, model, prompt, apiKeyRef)
      : await generateWithOllama(baseUrl, model, prompt);
  return { ...reply, text: withoutReasoning(reply.text) };
}

/**
 * Removes the reasoning before a model's reply. If its end tag is missing, nothing remains: the model never got to
 * the reply. The start tag may be missing, because some servers put it into the prompt.
 */
const withoutReasoning = (text: string): string =>
  text.replace(/^[\s\S]*(?:<\/think>|\[\/THINK\])\s*|^\s*(?:<think>|\[THINK\])[\s\S]*/, '');
