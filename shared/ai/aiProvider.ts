/** The provider every author starts with: Ollama on the own computer, at its standard address. */
export const DEFAULT_AI_PROVIDER = {
  name: 'Ollama',
  providerType: 'local',
  baseUrl: 'http://127.0.0.1:11434',
  model: 'llama3',
} as const;
