import { compareVersions } from '../../../shared/versions';
import type { ReleaseNoteEntry } from '../../session/store';
import { RELEASE_NOTES } from './releaseNotesTable';

export const getReleaseNotesForVersion = (version: string): ReleaseNoteEntry | null =>
  RELEASE_NOTES.find((entry) => entry.version === version) ?? null;

/** English for all languages except Greek. */
export function getLocalizedReleaseHighlights(version: string, locale: string): string[] {
  const highlights = getReleaseNotesForVersion(version)?.highlights;
  return (locale === 'el' ? highlights?.el : highlights?.en) ?? [];
}

/** The notes of all versions after `lastSeenVersion`, up to the current one. The newest comes first. */
export const getReleaseNotesSince = (lastSeenVersion: string, currentVersion: string): ReleaseNoteEntry[] =>
  RELEASE_NOTES.filter(
    ({ version }) =>
      compareVersions(version, lastSeenVersion) > 0 && compareVersions(version, currentVersion) <= 0,
  );
