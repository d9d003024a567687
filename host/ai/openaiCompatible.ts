/** The client for any service that has the same chat API as OpenAI. */
import { type ConnectionTest, modelNames, testConnection } from './connectionTest';
import { ANSWER_LIMITS, asObject, asText, LIST_LIMITS, requestJson } from './http';

/** Removes "/v1" from the address that a service publishes, because all paths here begin with it. */
const withoutVersion = (baseUrl: string): string => baseUrl.trim().replace(/\/v1\/?$/, '');

async function listApiModels(baseUrl: string, key: string | null): Promise<string[]> {
  const headers = headersWith(key);
  const { data } = await requestJson({
    ...{ service: 'API', baseUrl: withoutVersion(baseUrl), path: '/v1/models', headers },
    ...LIST_LIMITS,
  });
  return modelNames(data, ({ id }) => id);
}

export const testApiConnection = (
  baseUrl: string,
  model: string,
  key: string | null,
): Promise<ConnectionTest> => testConnection('API', model, () => listApiModels(baseUrl, key));

export async function generateWithApi(baseUrl: string, model: string, prompt: string, key: string | null) {
  const { error, choices } = await requestJson({
    service: 'API',
    baseUrl: withoutVersion(baseUrl),
    path: '/v1/chat/completions',
    headers: headersWith(key),
    body: {
      model,
      messages: [{ role: 'user', content: prompt }],
      stream: false,
      temperature: 0.7,
      max_tokens: 4096,
    },
    ...ANSWER_LIMITS,
  });
  if (error) throw new Error(withoutKey(errorText(error), key));
  const { message, finish_reason } = asObject(Array.isArray(choices) ? choices[0] : null);
  return { text: contentText(asObject(message).content), isCutOff: finish_reason === 'length' };
}

function headersWith(key: string | null): Record<string, string> {
  const sent = key?.trim();
  // Without this check, a Greek letter in the key would only be reported as "Could not connect to API."
  if (sent && !/^[\x20-\x7e]+$/.test(sent))
    throw new Error('The API key has characters that cannot be sent. Enter it again in Settings.');
  return { 'Content-Type': 'application/json', ...(sent && { Authorization: `Bearer ${sent}` }) };
}

const errorText = (error: unknown): string =>
  asText(error) || asText(asObject(error).message) || 'API reported an error.';

/** Hides the API key in an error message, because some services repeat the key that they reject. */
const withoutKey = (text: string, key: string | null): string =>
  key?.trim() ? text.replaceAll(key.trim(), '•••') : text;

/** The text of a message. Its content is a string, or a list of parts of which some have text. */
const contentText = (content: unknown): string =>
  Array.isArray(content) ? content.map((part) => asText(asObject(part).text)).join('') : asText(content);
