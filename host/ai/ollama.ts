/** The author's own model server, through its native interface. */
import { type ConnectionTest, modelNames, testConnection } from './connectionTest';
import { ANSWER_LIMITS, asText, LIST_LIMITS, requestJson } from './http';

async function listOllamaModels(baseUrl: string): Promise<string[]> {
  const { models } = await requestJson({ service: 'Ollama', baseUrl, path: '/api/tags', ...LIST_LIMITS });
  return modelNames(models, ({ name, model }) => name || model);
}

export const testOllamaConnection = (baseUrl: string, model: string): Promise<ConnectionTest> =>
  testConnection('Ollama', model, () => listOllamaModels(baseUrl));

const USUAL_ROOM = 4096;
/** Few: each other size loads the model anew. */
const ROOMS = [8192, 16_384, 32_768];
const ANSWER_TOKENS = 2000;

/**
 * Of a prompt that is longer than its room Ollama drops the beginning without a word, and there stands what is asked.
 * `num_keep` has it drop what comes later, where even the largest room is too small or the model itself has less.
 */
function roomFor(prompt: string): { options?: object } {
  // A token has some four letters in English and two in Greek, whose letters have two bytes.
  const tokens = Buffer.byteLength(prompt) / 3 + ANSWER_TOKENS;
  if (tokens <= USUAL_ROOM) return {};
  return { options: { num_ctx: ROOMS.find((room) => tokens <= room) ?? ROOMS.at(-1), num_keep: 1000 } };
}

export async function generateWithOllama(baseUrl: string, model: string, prompt: string): Promise<string> {
  const { error, response } = await requestJson({
    service: 'Ollama',
    baseUrl,
    path: '/api/generate',
    headers: { 'Content-Type': 'application/json' },
    body: { model, prompt, stream: false, ...roomFor(prompt) },
    ...ANSWER_LIMITS,
  });
  if (error) throw new Error(asText(error) || 'Ollama reported an error.');
  return asText(response);
}
