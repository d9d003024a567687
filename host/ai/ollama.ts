/** The client for Ollama, a server that runs models on the author's own computer. */
import { type ConnectionTest, modelNames, testConnection } from './connectionTest';
import { ANSWER_LIMITS, asText, LIST_LIMITS, requestJson } from './http';

async function listOllamaModels(baseUrl: string): Promise<string[]> {
  const { models } = await requestJson({ service: 'Ollama', baseUrl, path: '/api/tags', ...LIST_LIMITS });
  return modelNames(models, ({ name, model }) => name || model);
}

export const testOllamaConnection = (baseUrl: string, model: string): Promise<ConnectionTest> =>
  testConnection('Ollama', model, () => listOllamaModels(baseUrl));

const DEFAULT_CONTEXT = 4096;
/** The larger context sizes. Only a few, because Ollama reloads the model for each new size. */
const CONTEXTS = [8192, 16_384, 32_768];
const ANSWER_TOKENS = 2000;

/**
 * Requests a context size that has room for the prompt. Ollama silently cuts off the beginning of a prompt that is too
 * long, and the instructions are there. `num_keep` protects them if even the largest context is too small.
 */
function contextFor(prompt: string): { options?: object } {
  // A token has about four bytes: four letters in English, two in Greek. Dividing by 3 leaves a reserve.
  const tokens = Buffer.byteLength(prompt) / 3 + ANSWER_TOKENS;
  if (tokens <= DEFAULT_CONTEXT) return {};
  return { options: { num_ctx: CONTEXTS.find((size) => tokens <= size) ?? CONTEXTS.at(-1), num_keep: 1000 } };
}

export async function generateWithOllama(baseUrl: string, model: string, prompt: string) {
  const { error, response, done_reason } = await requestJson({
    service: 'Ollama',
    baseUrl,
    path: '/api/generate',
    headers: { 'Content-Type': 'application/json' },
    body: { model, prompt, stream: false, ...contextFor(prompt) },
    ...ANSWER_LIMITS,
  });
  if (error) throw new Error(asText(error) || 'Ollama reported an error.');
  return { text: asText(response), isCutOff: done_reason === 'length' };
}
