/** The maker's document about the newest and the previous release. */
export interface VersionManifest {
  version?: string;
  previousVersion?: string;
  previousDownloadUrl?: string;
  downloads?: Record<string, { current?: string; architecture?: string; previous?: string } | undefined>;
}

/** Returns an empty document if the server doesn't send a valid one within `limitMs`. */
export async function fetchVersionManifest(address: string, limitMs: number): Promise<VersionManifest> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(limitMs) });
    const document = response.ok ? await response.json() : null;
    return typeof document === 'object' && document !== null && !Array.isArray(document) ? document : {};
  } catch {
    return {};
  }
}
