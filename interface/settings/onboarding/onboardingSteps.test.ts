import { expect, test } from 'vitest';
import {
  getInitialOnboardingStep,
  getNextOnboardingStep,
  getPreviousOnboardingStep,
} from './onboardingSteps';

test('the first steps begin after a language that was already chosen', () => {
  expect(getInitialOnboardingStep(true)).toBe('welcome');
  expect(getPreviousOnboardingStep('welcome')).toBe('language');
  expect(getNextOnboardingStep('theme')).toBeUndefined();
});
