/** The author's own model server, through its native interface. */
import { type ConnectionTest, modelNames, testConnection } from './connectionTest';
import { ANSWER_LIMITS, asText, LIST_LIMITS, requestJson } from './http';

async function listOllamaModels(baseUrl: string): Promise<string[]> {
  const { models } = await requestJson({ service: 'Ollama', baseUrl, path: '/api/tags', ...LIST_LIMITS });
  return modelNames(models, ({ name, model }) => name || model);
}

export const testOllamaConnection = (baseUrl: string, model: string): Promise<ConnectionTest> =>
  testConnection('Ollama', model, () => listOllamaModels(baseUrl));

export async function generateWithOllama(baseUrl: string, model: string, prompt: string): Promise<string> {
  const { error, response } = await requestJson({
    service: 'Ollama',
    baseUrl,
    path: '/api/generate',
    headers: { 'Content-Type': 'application/json' },
    body: { model, prompt, stream: false },
    ...ANSWER_LIMITS,
  });
  if (error) throw new Error(asText(error) || 'Ollama reported an error.');
  return asText(response);
}
