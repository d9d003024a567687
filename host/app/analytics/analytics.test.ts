/*
 * Runs the consent module against a local HTTP server that records what arrives, and the gate
 * alone against a mock. A restart is simulated by loading the modules anew while the folder stays,
 * so only what was written to disk passes from one launch to the next. Tests that expect silence
 * wait a moment before they look, and tests that expect events poll, because sending isn't awaited
 * by the code that reports an event.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { AnonymousAnalyticsGate } from './gate';

let folder: string;
let server: Server;
let received: { applicationKey: string; name: string; properties?: object }[];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'lorewick-analytics-'));
  received = [];
  // Reads the variable at each request, so a test can assign a new list to `received` while the
  // server runs.
  server = createServer(async (request, answer) => {
    received.push(JSON.parse((await request.toArray()).join('')));
    answer.end();
  });
  // Port 0 lets the system pick a free one, which `addressOf` reads afterwards.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
});
afterEach(() => {
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true });
});

/** Simulates a start of the application, until its window exists. */
async function launch(version: string, service = { applicationKey: 'key', address: addressOf(server) }) {
  // The gate, the client and the flags of a start live in module variables. Without the reset, the
  // second launch would get the same module with its old state.
  vi.resetModules();
  const analytics = await import('./consent');
  await analytics.prepareAnonymousAnalytics(folder, version, service);
  analytics.trackVersionChange();
  analytics.recordAppStarted();
  return analytics;
}

const addressOf = (listening: Server) => `http://127.0.0.1:${(listening.address() as AddressInfo).port}/`;
/** Waits until an event that is sent by mistake would have arrived, because `track` doesn't wait for its request. */
const settle = () => new Promise((done) => setTimeout(done, 100));
/**
 * Sorted, because events are separate requests that may arrive in a different order than they were
 * sent.
 */
const names = () => received.map(({ name }) => name).sort();

test('nothing is sent before the author has agreed, nor in the run in which they did', async () => {
  const analytics = await launch('1.0.0');
  expect(analytics.getAnalyticsConsentState()).toEqual({
    enabled: false,
    choiceShown: false,
    activeThisSession: false,
  });
  // Consent is stored, but the client was not started in this run, so the gate stays unready and
  // the session inactive.
  expect(analytics.setAnalyticsConsent(true)).toEqual({
    enabled: true,
    choiceShown: true,
    activeThisSession: false,
  });
  expect(analytics.trackAnonymousEvent({ name: 'feature_opened', feature: 'editor' })).toBe(false);
  // Can't be sent now, but with consent given it is remembered for the next start.
  analytics.recordOnboardingCompleted();
  await settle();
  expect(received).toEqual([]);

  // Version 1.0.0 was noted by the first launch even without consent, so this one reports an
  // update, along with the start and the remembered onboarding.
  await launch('1.1.0');
  await expect.poll(() => received).toHaveLength(3);
  expect(received.sort((left, right) => left.name.localeCompare(right.name))).toEqual([
    { applicationKey: 'key', name: 'app_started' },
    { applicationKey: 'key', name: 'onboarding_completed' },
    { applicationKey: 'key', name: 'update_completed', properties: { version: '1.1.0' } },
  ]);
  received = [];
  // Same version and nothing left pending, so only the start is reported.
  await launch('1.1.0');
  await expect.poll(() => names()).toEqual(['app_started']);
});

test('withdrawn consent stays withdrawn, whatever else is saved meanwhile', async () => {
  (await launch('1.0.0')).setAnalyticsConsent(true);
  const analytics = await launch('1.0.0');
  await expect.poll(() => names()).toEqual(['app_started']);
  // Imported after the launch to get the same module instance that the consent module uses; both
  // then change one store.
  const { setAppPreferences } = await import('../preferences');
  setAppPreferences({ theme: 'dark' });
  analytics.setAnalyticsConsent(false);
  setAppPreferences({ locale: 'el' });
  expect(analytics.trackAnonymousEvent({ name: 'ai_used', mode: 'local' })).toBe(false);

  // A new version would be reported as an update if consent had survived the later save.
  const next = await launch('1.2.0');
  await settle();
  expect(next.getAnalyticsConsentState()).toEqual({
    enabled: false,
    choiceShown: true,
    activeThisSession: false,
  });
  expect(names()).toEqual(['app_started']);
});

test('a build without a service sends nothing even with consent', async () => {
  (await launch('1.0.0')).setAnalyticsConsent(true);
  vi.resetModules();
  const analytics = await import('./consent');
  // Without a third argument the default service applies. When the client refuses to initialise,
  // the gate stays unready, while the stored consent is unchanged.
  await analytics.prepareAnonymousAnalytics(folder, '1.0.0');
  expect(analytics.getAnalyticsConsentState()).toMatchObject({ enabled: true, activeThisSession: false });
  expect(analytics.trackAnonymousEvent({ name: 'ai_used', mode: 'local' })).toBe(false);
});

test('only the running version can be reported as an update', async () => {
  (await launch('1.0.0')).setAnalyticsConsent(true);
  const analytics = await launch('1.0.0');
  expect(analytics.trackAnonymousEvent({ name: 'update_completed', version: '9.9.9' })).toBe(false);
  // Null has no name to compare, so it reaches the gate, which refuses it.
  expect(analytics.trackAnonymousEvent(null)).toBe(false);
});

describe('the gate', () => {
  // Extra and missing properties are refused as well as unknown values. "toString" exists on every
  // plain object, so it shows that only the table's own names count.
  test.each([
    [{ name: 'feature_opened', feature: 'editor' }, true],
    [{ name: 'feature_opened', feature: 'My secret novel' }, false],
    [{ name: 'feature_opened', feature: 'editor', title: 'My secret novel' }, false],
    [{ name: 'feature_opened' }, false],
    [{ name: 'export_failed', format: 'pdf', code: 'invalid_book' }, true],
    [{ name: 'update_completed', version: '1.2' }, false],
    [{ name: 'toString' }, false],
    [['app_started'], false],
  ])('%j: %s', (event, isSent) => {
    const send = vi.fn();
    const gate = new AnonymousAnalyticsGate(send);
    // Refused while disabled, and not marked as seen: otherwise the valid `feature_opened` would
    // be refused as a repeat below.
    expect(gate.track(event)).toBe(false);
    gate.setEnabled(true);
    gate.setReady(true);
    expect(gate.track(event)).toBe(isSent);
    expect(send).toHaveBeenCalledTimes(isSent ? 1 : 0);
  });

  test('reports a feature and an AI mode once', () => {
    const send = vi.fn();
    const gate = new AnonymousAnalyticsGate(send);
    gate.setEnabled(true);
    gate.setReady(true);
    for (const mode of ['local', 'cloud', 'local']) gate.track({ name: 'ai_used', mode });
    // Repeats are recognised by the whole event, so the two modes count separately.
    expect(send.mock.calls).toEqual([
      ['ai_used', { mode: 'local' }],
      ['ai_used', { mode: 'cloud' }],
    ]);
  });
});
