// @vitest-environment jsdom
import { expect, test } from 'vitest';
import {
  loadAppUpdatePreferences,
  saveAppUpdatePreferences,
  shouldShowUpdatePrompt,
} from './updatePreferences';

test('an update is not offered while it waits for the end of the application', () => {
  saveAppUpdatePreferences({ dismissedVersion: '1.2.0' });
  expect(shouldShowUpdatePrompt('1.2.0', loadAppUpdatePreferences())).toBe(true);
  expect(saveAppUpdatePreferences({ installOnQuit: true })).toEqual({
    dismissedVersion: '1.2.0',
    installOnQuit: true,
  });
  expect(shouldShowUpdatePrompt('1.2.0', loadAppUpdatePreferences())).toBe(false);
});
