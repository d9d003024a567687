import { compareVersions } from '../../../shared/versions';
import type { ReleaseNoteEntry } from '../../session/store';
import { RELEASE_NOTES } from './releaseNotesTable';

export const getReleaseNotesForVersion = (version: string): ReleaseNoteEntry | null =>
  RELEASE_NOTES.find((entry) => entry.version === version) ?? null;

/** In any other language than these two the lines are English. */
export function getLocalizedReleaseHighlights(version: string, locale: string): string[] {
  const highlights = getReleaseNotesForVersion(version)?.highlights;
  return (locale === 'el' ? highlights?.el : highlights?.en) ?? [];
}

/** Newest first. A version that was seen already, and one that doesn't run yet, brings nothing. */
export const getReleaseNotesSince = (lastSeenVersion: string, currentVersion: string): ReleaseNoteEntry[] =>
  RELEASE_NOTES.filter(
    ({ version }) =>
      compareVersions(version, lastSeenVersion) > 0 && compareVersions(version, currentVersion) <= 0,
  );
