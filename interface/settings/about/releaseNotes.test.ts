/*
 * Checks the release notes table and its two lookups: which entries lie between two versions and
 * in what order, and that Greek highlights match the English in number but not in text.
 */
import { expect, test } from 'vitest';
import { version } from '../../../package.json';
import { getLocalizedReleaseHighlights, getReleaseNotesSince } from './releaseNotes';
import { RELEASE_NOTES } from './releaseNotesTable';

test.each([
  ['a version without notes between them', '0.1.21', '0.1.24', ['0.1.24', '0.1.23']],
  ['nothing new', '0.1.24', '0.1.24', []],
  ['a return to an older version', '0.1.24', '0.1.20', []],
  ['numbers that would sort otherwise as text', '0.1.9', '0.1.10', ['0.1.10']],
])('the notes of an update: %s', (_, seen, current, versions) => {
  expect(getReleaseNotesSince(seen, current).map((entry) => entry.version)).toEqual(versions);
});

test('the current version has release notes, in both languages', () => {
  expect(RELEASE_NOTES[0]?.version).toBe(version);
  for (const { version: each, highlights } of RELEASE_NOTES) {
    // The version stands on both sides so that a failed comparison shows which release has unequal
    // counts.
    expect([each, highlights.el.length]).toEqual([each, highlights.en.length]);
  }
  expect(getLocalizedReleaseHighlights(version, 'el')).not.toEqual(
    getLocalizedReleaseHighlights(version, 'en'),
  );
});
