/** The provider every author starts with: Ollama on the own computer, at its standard address. */
export const DEFAULT_AI_PROVIDER = {
  name: 'Ollama',
  providerType: 'local',
  baseUrl: 'http://127.0.0.1:11434',
  model: 'llama3',
} as const;

const DEFAULT_PORTS: Record<string, RegExp> = { https: /:443$/, http: /:80$/ };

function readServer(address: string): { scheme: string; host: string } {
  // One slash or none leads to the same server as two.
  const [, scheme = '', host = ''] = /^(?:(https?):\/*)?([^/?#]*)/.exec(address.trim().toLowerCase()) ?? [];
  return { scheme, host: host.replace(DEFAULT_PORTS[scheme] ?? '', '') };
}

/**
 * Whether a key that was given for one address may go to another: scheme, host and port must be the same. An address
 * without "http:" was never called: the key stays when the author completes it.
 */
export function isSameAIServer(given: string, next: string): boolean {
  const [before, after] = [readServer(given), readServer(next)];
  return before.host === after.host && (before.scheme === after.scheme || before.scheme === '');
}
