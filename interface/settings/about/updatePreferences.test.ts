// @vitest-environment jsdom
import { expect, test } from 'vitest';
import {
  loadAppUpdatePreferences,
  saveAppUpdatePreferences,
  shouldShowUpdatePrompt,
} from './updatePreferences';

test('no update is offered if it will be installed on quitting', () => {
  saveAppUpdatePreferences({ dismissedVersion: '1.2.0' });
  expect(shouldShowUpdatePrompt('1.2.0', loadAppUpdatePreferences())).toBe(true);
  // The new value is merged over what is stored, so the dismissed version from the first save
  // survives, although this call passes only `installOnQuit`.
  expect(saveAppUpdatePreferences({ installOnQuit: true })).toEqual({
    dismissedVersion: '1.2.0',
    installOnQuit: true,
  });
  expect(shouldShowUpdatePrompt('1.2.0', loadAppUpdatePreferences())).toBe(false);
});
