/** Used until the author sets up a provider: Ollama on the same computer, at its default address. */
export const DEFAULT_AI_PROVIDER = {
  name: 'Ollama',
  providerType: 'local',
  baseUrl: 'http://127.0.0.1:11434',
  model: 'llama3',
} as const;

const DEFAULT_PORTS: Record<string, RegExp> = { https: /:443$/, http: /:80$/ };

function readServer(address: string): { scheme: string; host: string } {
  // "http:/host" and "http:host" lead to the same server as "http://host".
  const [, scheme = '', host = ''] = /^(?:(https?):\/*)?([^/?#]*)/.exec(address.trim().toLowerCase()) ?? [];
  return { scheme, host: host.replace(DEFAULT_PORTS[scheme] ?? '', '') };
}

/**
 * Whether an API key that was entered for the address `given` may be sent to `next`: scheme, host and port must match.
 * If `given` has no scheme, no request could be made with it, and adding the scheme doesn't lose the key.
 */
export function isSameAIServer(given: string, next: string): boolean {
  const [before, after] = [readServer(given), readServer(next)];
  return before.host === after.host && (before.scheme === after.scheme || before.scheme === '');
}
